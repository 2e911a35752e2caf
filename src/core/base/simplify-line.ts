/** Lines with fewer points. */

/** Marks the points of a line that it needs: all others lie within `tolerance` of the line without them. */
export function neededPoints(
  line: readonly (readonly [x: number, y: number])[],
  tolerance: number,
): Uint8Array {
  const last = line.length - 1;
  const needed = new Uint8Array(line.length);
  needed[0] = 1;
  needed[last] = 1;
  const spans: [from: number, to: number][] = [[0, last]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span;
    const [ax, ay] = line[from]!;
    const [bx, by] = line[to]!;
    const dx = bx - ax;
    const dy = by - ay;
    const length = dx * dx + dy * dy;
    let farthest = tolerance * tolerance;
    let found = 0;
    for (let index = from + 1; index < to; index += 1) {
      const [px, py] = [line[index]![0] - ax, line[index]![1] - ay];
      const along = px * dx + py * dy;
      // Whole numbers up to the division: equally far points stay equal, and the first of them counts.
      const distance =
        along <= 0
          ? px ** 2 + py ** 2
          : along >= length
            ? (px - dx) ** 2 + (py - dy) ** 2
            : (px * dy - py * dx) ** 2 / length;
      if (distance > farthest) {
        farthest = distance;
        found = index;
      }
    }
    if (!found) continue;
    needed[found] = 1;
    spans.push([from, found], [found, to]);
  }
  return needed;
}
