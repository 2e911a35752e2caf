/** Says, over the canvas, that the playhead stands outside the output range. */
import { t } from '#core/language/i18n.ts';
import { isOutsideOutput, outputLengthText } from '../session/clock.ts';
import { session } from '../session/session.ts';

let note: { element: HTMLElement; label: HTMLElement; length: HTMLElement } | null = null;

/** The note's element, hidden until it has something to say. */
export function outsideNote(): HTMLElement {
  if (!note) {
    const element = document.createElement('div');
    element.className = 'outside-output';
    element.hidden = true;
    const box = document.createElement('p');
    const label = document.createElement('span');
    const length = document.createElement('small');
    box.append(label, length);
    element.append(box);
    note = { element, label, length };
  }
  return note.element;
}

export function updateOutsideNote(): void {
  const element = outsideNote();
  // Without clips the stage says what to do first, in the same place.
  const isInTheWay = session.playing || session.inlineTextId !== null;
  element.hidden = isInTheWay || !session.views.size || !isOutsideOutput();
  if (element.hidden || !note) return;
  write(note.label, t('출력 구간 밖 · 영상에 들어가지 않는 장면입니다'));
  write(note.length, outputLengthText());
}

function write(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
