/** Gives the other text boxes on the lead's track the chosen parts of its look, so that a series looks alike. */
import { clipTrackId } from '#core/clips/clips.ts';
import { shareTextStyle } from '#core/graphics/text/text-edit.ts';
import { matchPlacementScale, visualScale } from '#core/graphics/text/text-placement.ts';
import { countToWords } from '#core/graphics/text/text-reveal.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { commitNow, flushTextCommit } from '../../session/history/history.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { textTargets } from './edited-text.ts';
import { isBusy, runAlone } from './long-job.ts';
import { changeTexts, isCutShort } from './text-changes.ts';
import { showTextError } from './text-error.ts';

const KEY = 'vimbrel.text-share';
/** Letters of one size look different where their clips are scaled further apart than this. */
const SAME_SCALE = 0.02;

/**
 * Queried anew at each call, so the checkboxes themselves hold the choice and there is no second
 * copy to keep in step.
 */
const switches = () => [...control('textShare').querySelectorAll<HTMLInputElement>('input[data-share]')];
const chosen = () => switches().flatMap(({ checked, dataset }) => (checked ? dataset.share! : []));

export function installStyleSharing(): void {
  // The boxes are set before anything listens, so restoring the choice doesn't store it again.
  const stored = storedChoice();
  for (const input of switches()) input.checked = stored.includes(input.dataset.share);
  control('textShare').addEventListener('change', remember);
  for (const [id, isOn] of [
    ['textShareAll', true],
    ['textShareNone', false],
  ] as const) {
    control(id).addEventListener('click', () => {
      for (const input of switches()) input.checked = isOn;
      // Setting checked from code fires no change event, so the choice has to be stored and shown
      // by hand.
      remember();
    });
  }
  control('textShareApply').addEventListener('click', () => {
    // The lead is taken at the click, but only its id is handed on, because share() waits before
    // it reads the clip.
    const [lead] = textTargets();
    void runAlone(() => share(lead?.id)).catch(showTextError);
  });
}

function storedChoice(): readonly unknown[] {
  try {
    const stored: unknown = JSON.parse(readPreference(KEY) ?? '');
    // Text that doesn't parse, or parses to something other than an array, counts as nothing
    // chosen. The elements aren't checked, since an unknown one matches no box and is gone with
    // the next remember().
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function remember(): void {
  storePreference(KEY, JSON.stringify(chosen()));
  showSharing();
}

/** The other texts on the lead's track. */
function siblingsOf(lead: Layer | undefined): Layer[] {
  if (!lead) return [];
  const track = clipTrackId(lead);
  // The lead is left out by identity, so it has to be the object that session.state holds now. An
  // older copy of it would be counted as its own sibling.
  return session.state.layers.filter((clip) => clip.text && clip !== lead && clipTrackId(clip) === track);
}

/**
 * Reads the selection, the siblings, the boxes and the busy state afresh, and subscribes to none
 * of them, so it has to be called again when one changes. The boxes are disabled only without
 * siblings; the button also while nothing is checked or a job runs.
 */
export function showSharing(): void {
  const [lead] = textTargets();
  const siblings = siblingsOf(lead);
  const { length: count } = siblings;
  const ids = chosen();
  showControls({
    textShare: { disabled: count === 0 },
    textShareCount: {
      text: count ? t('(다른 텍스트 박스 {0}개)', count) : t('(같은 트랙에 다른 텍스트 박스가 없습니다)'),
    },
    textShareApply: { disabled: count === 0 || !ids.length || isBusy() },
    textShareHint: { text: lead && count && ids.length ? hints(lead, siblings, ids).join(' ') : '' },
  });
}

function hints(lead: Layer, siblings: readonly Layer[], ids: readonly string[]): string[] {
  const scale = visualScale(lead, session.state);
  // The difference is relative to the lead's scale: 1.03 beside 1 is 0.03 off and counts, while
  // 2.03 beside 2 is 0.015 off and doesn't.
  const others = siblings.filter(
    (clip) => Math.abs(visualScale(clip, session.state) / scale - 1) > SAME_SCALE,
  );
  return [
    t('선택한 {0}개 항목을 같은 트랙의 다른 텍스트 박스 {1}개에 적용합니다.', ids.length, siblings.length),
    ...(others.length && !ids.includes('scale')
      ? [
          t(
            '다른 텍스트 박스 {0}개는 화면 배율이 달라 글자 크기를 맞춰도 화면에서는 다르게 보입니다. “화면 배율·회전”을 체크하면 같은 크기로 보입니다.',
            others.length,
          ),
        ]
      : []),
  ];
}

async function share(leadId: string | undefined): Promise<void> {
  // The change that is shared stays a step of its own.
  await flushTextCommit();
  // Looked up after the wait, as are the siblings and the checked boxes, because the flush may
  // have changed the project. If the lead is gone or has no text by then, nothing happens.
  const lead = clipById(leadId);
  const siblings = siblingsOf(lead);
  const ids = chosen();
  if (!lead?.text || !siblings.length || !ids.length) return;
  const { text: source, placement } = lead;
  const isShared = await changeTexts({
    ids: siblings.map(({ id }) => id),
    // Runs for a sibling's text with the lead's as the source, so the lead itself isn't changed.
    build(text) {
      const shared = shareTextStyle(source, text, ids);
      // Each counts to its own number.
      return ids.includes('reveal') ? countToWords(shared, source.content) : shared;
    },
    also(clip) {
      // Scale and position are chosen independently. The lead's scale is matched first, then x and
      // y are laid over the result. With "position" alone, a sibling keeps the rest of its own
      // placement and takes just the lead's x and y; with neither, its values stay as they were.
      const scaled = ids.includes('scale')
        ? matchPlacementScale(lead, clip, clip.dimensions, session.state)
        : clip.placement;
      const { x, y } = ids.includes('position') ? placement : scaled;
      return { placement: { ...scaled, x, y } };
    },
  });
  // Without a change there is nothing to commit, and the message below would be untrue.
  if (!isShared) return;
  commitNow();
  // The siblings were collected before the change, so each is looked up again by its id; the old
  // objects would tell whether the former text was cut off. The assertions rely on the clips still
  // being there, with their text.
  const { length: cutOff } = siblings.filter(({ id }) => isCutShort(clipById(id)!.text!));
  status(
    [
      t('같은 트랙의 텍스트 박스 {0}개에 적용했습니다. 실행 취소로 되돌릴 수 있습니다.', siblings.length),
      ...(cutOff ? [t('그중 {0}개는 문구가 박스를 넘쳐 잘립니다.', cutOff)] : []),
    ].join(' '),
  );
}
