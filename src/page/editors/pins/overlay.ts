/** Draws the mesh over the picture, with a handle for each pin. */

import { nearestMeshPoint, type PinMesh } from '#core/effects/warp/pin-mesh.ts';
import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import { session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { choice, type PinRange } from './edited-pins.ts';
import { type MeshLines, meshLines, type PinnedPicture, pathPoint, toCanvas } from './pinned-picture.ts';

/**
 * Keeps one overlay with an area that takes presses, two line layers and a pool of handle buttons,
 * and redraws them from the pins and the mesh it is given. The own layer has the bent mesh, the
 * other one the pose it is compared with or the picture at rest. Mesh points are turned into
 * canvas points once per draw, for the area and the handles alike.
 */
export function createPinOverlay() {
  const overlay = createCanvasOverlay('pin-overlay');
  const area = overlay.line('pin-area');
  const other = meshLayer('pin-other');
  const own = meshLayer('pin-own');
  const handles: HTMLButtonElement[] = [];
  // Holds the last lines at rest with the topology and the placement they were made for. It starts
  // empty, so the first comparison fails and the lines get built.
  let restOf: { topology?: PinMesh; place?: string; lines?: MeshLines } = {};

  function meshLayer(name: string) {
    const grid = overlay.line(`${name} pin-grid`);
    const outline = overlay.line(`${name} pin-outline`);
    return {
      show(lines: MeshLines | null) {
        grid.drawPath(lines?.grid ?? '');
        outline.drawPath(lines?.outline ?? '');
      },
    };
  }

  function draw(pins: PinRange | null, picture: PinnedPicture | null): void {
    overlay.show(picture !== null);
    if (!pins || !picture) return;
    const { mesh } = picture;
    // While it plays, the motion is what counts.
    const isStill = !session.playing;
    // While playing, null empties both line layers, but the area and the handles are still brought
    // up to date.
    own.show(isStill ? meshLines(picture, pins.clip, mesh, true) : null);
    other.show(isStill ? otherLines(pins, picture) : null);
    overlay.element.classList.toggle('compares', choice.compares);

    const points = mesh.positions.map((point) => toCanvas(picture, point));
    // Presses come between the drags.
    if (!session.drag) {
      // Each triangle becomes a closed path of its own: corners at (0, 0), (10, 0) and (0, 10)
      // give "M0 0L10 0L0 10Z".
      const corners = points.map(pathPoint);
      const { triangles } = mesh.topology;
      area.drawPath(triangles.map((ids) => `M${ids.map((id) => corners[id]).join('L')}Z`).join(''));
    }
    // A pin is looked up by its place at rest, but shown where that mesh point lies now, so the
    // handle moves with the bent picture.
    placeHandles(pins, (u, v) => points[nearestMeshPoint(mesh.topology, u, v)]);
  }

  /** The picture at rest stays as it is while a pin is pulled. */
  function otherLines({ clip }: PinRange, picture: PinnedPicture): MeshLines {
    const { mesh, other: compared, node } = picture;
    if (compared) return meshLines(picture, clip, compared, true);
    const { matrix, content, uv, homography, warps, region } = node;
    // The placement is compared as text, since its values may be equal in new objects. Without
    // warps the last entry is 0, so a change of the region alone doesn't rebuild the lines.
    const place = JSON.stringify([matrix, content, uv, homography, warps, warps.length && region]);
    if (restOf.topology !== mesh.topology || restOf.place !== place) {
      restOf = { topology: mesh.topology, place, lines: meshLines(picture, clip, mesh, false) };
    }
    return restOf.lines!;
  }

  function placeHandles({ range }: PinRange, at: (u: number, v: number) => Point | undefined): void {
    const { pins = [] } = range.effect;
    // Handles are used again by index: with five handles and three pins, two are taken away. After
    // a removal a button may stand for another pin, which is why its id and classes are set anew
    // each time.
    while (handles.length > pins.length) handles.pop()!.remove();
    for (const [index, { id, u, v, locked }] of pins.entries()) {
      handles[index] ??= overlay.handle('pin-handle', t('선택 핀 {0}', index + 1));
      const handle = handles[index];
      handle.dataset.pin = id;
      handle.classList.toggle('locked', locked);
      handle.classList.toggle('selected', id === choice.pinId);
      const point = at(u, v);
      // A mesh without points has no place for a pin, so its handle hides but stays in the pool.
      handle.hidden = !point;
      if (point) placeOnCanvas(handle, point);
    }
  }

  return { element: overlay.element, area: area.element, draw };
}
