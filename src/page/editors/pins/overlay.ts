/** Draws the mesh over the picture, with a handle for each pin. */
import type { Point } from '#core/effects/types.ts';
import { nearestMeshPoint } from '#core/effects/warp/pin-mesh.ts';
import { t } from '#core/language/i18n.ts';
import { session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { choice, type PinRange } from './edited-pins.ts';
import { type MeshLines, meshLines, type PinnedPicture, toCanvas } from './pinned-picture.ts';

export function createPinOverlay() {
  const overlay = createCanvasOverlay('pin-overlay');
  const area = overlay.line('pin-area');
  const other = meshLayer('pin-other');
  const own = meshLayer('pin-own');
  const handles: HTMLButtonElement[] = [];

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
    const { mesh, other: compared } = picture;
    // While it plays, the motion is what counts.
    const isStill = !session.playing;
    own.show(isStill ? meshLines(picture, pins.clip, mesh, true) : null);
    other.show(isStill ? meshLines(picture, pins.clip, compared ?? mesh, compared !== null) : null);
    overlay.element.classList.toggle('compares', choice.compares);

    const points = mesh.positions.map((point) => toCanvas(picture, point));
    const place = ({ x, y }: Point) => `${x.toFixed(2)} ${y.toFixed(2)}`;
    area.drawPath(
      mesh.topology.triangles
        .map((corners) => `M${corners.map((id) => place(points[id]!)).join('L')}Z`)
        .join(''),
    );
    placeHandles(pins, (u, v) => points[nearestMeshPoint(mesh.topology, u, v)]);
  }

  function placeHandles({ range }: PinRange, at: (u: number, v: number) => Point | undefined): void {
    const { pins = [] } = range.effect;
    while (handles.length > pins.length) handles.pop()!.remove();
    for (const [index, { id, u, v, locked }] of pins.entries()) {
      handles[index] ??= overlay.handle('pin-handle', t('선택 핀 {0}', index + 1));
      const handle = handles[index];
      handle.dataset.pin = id;
      handle.classList.toggle('locked', locked);
      handle.classList.toggle('selected', id === choice.pinId);
      const point = at(u, v);
      handle.hidden = !point;
      if (point) placeOnCanvas(handle, point);
    }
  }

  return { element: overlay.element, area: area.element, draw };
}
