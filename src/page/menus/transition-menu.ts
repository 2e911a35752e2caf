/** The menu that lets a clip take over from an earlier one for as long as the two overlap. */
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { trackById } from '#core/clips/project-index.ts';
import { timeRange } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { clearTransition, setTransition } from '#core/edits/transition-edit.ts';
import { TRANSITIONS, transitionSpan } from '#core/effects/transition.ts';
import { transitionLabels } from '#core/effects/transition-labels.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { markerEdit } from '../session/commands/commands.ts';
import { clipMediaKind } from '../session/selection.ts';
import { sceneSeconds, session } from '../session/session.ts';

function canTakeOver(clip: Layer): boolean {
  return !isGroup(clip) && !clip.focus && !isAudioSource(clip.src);
}

/** Nothing takes over from a take that is put aside. */
const isShown = (clip: Layer) =>
  clip.visible !== false && trackById(session.state.tracks, clipTrackId(clip))?.visible !== false;

const isPicture = (clip: Layer) => ['image', 'video'].includes(clipMediaKind(clip));

/**
 * The clip that this one takes over from, or could: the latest that it overlaps. A picture or a video takes over from its
 * like, never from a title that lies over the cut. A title does so from another title before it does from a picture.
 */
export function transitionSource(clip: Layer): Layer | undefined {
  const { state } = session;
  const named = transitionSpan(state, clip)?.a;
  if (named) return named;
  const earlier = state.layers
    .filter(
      (other) => other !== clip && canTakeOver(other) && isShown(other) && other.groupId === clip.groupId,
    )
    .filter((other) => transitionSpan(state, clip, other));
  const kind = clipMediaKind(clip);
  const alike = isPicture(clip) ? [] : earlier.filter((other) => clipMediaKind(other) === kind);
  return latest(alike) ?? latest(earlier.filter(isPicture));
}

function latest(clips: readonly Layer[]): Layer | undefined {
  return clips.reduce<Layer | undefined>(
    (found, clip) => (found && clipStart(found) >= clipStart(clip) ? found : clip),
    undefined,
  );
}

/** Why a clip can't take over from an earlier one. A video with sound is a group, which fades in over what lies under it. */
export function transitionProblem(clip: Layer): string | false {
  if (canTakeOver(clip) && transitionSource(clip)) return false;
  const { state } = session;
  const meetsGroup = state.layers.some(
    (other) => isGroup(other) && other.id !== clip.groupId && transitionSpan(state, clip, other),
  );
  return isGroup(clip) || meetsGroup
    ? t('앞 클립과 겹치게 위 트랙에 놓고 “트랜지션 인” 효과를 쓰세요')
    : t('먼저 앞 클립과 겹치게 위 트랙에 놓으세요');
}

export function transitionMenu(clip: Layer): MenuEntry[] {
  const from = transitionSource(clip)?.id;
  const { transitionIn: current } = clip;
  const disabled = transitionProblem(clip);
  const choose = (type: string) => () =>
    markerEdit(() => connect(from!, clip.id, type), t('트랜지션을 설정했습니다. 겹친 구간만큼 이어집니다.'));
  return [
    { title: t('트랜지션') },
    ...TRANSITIONS.map((type) => ({
      label: transitionLabels[type],
      checked: current?.type === type,
      disabled,
      run: choose(type),
    })),
    ...(current
      ? ([
          '-',
          {
            label: t('트랜지션 해제'),
            danger: true,
            run: () =>
              markerEdit(() => clearTransition(session.state, clip.id), t('트랜지션을 해제했습니다.')),
          },
        ] as const)
      : []),
  ];
}

/** A clip that lasts as long as the timeline gets its end of now: only an end can be taken over from. */
function connect(from: string, to: string, type: string): void {
  const { state } = session;
  const layers = state.layers.map((clip) =>
    clip.id === from ? { ...clip, timing: timeRange(clipStart(clip), clipEnd(clip, sceneSeconds())) } : clip,
  );
  const edited = { ...state, layers };
  setTransition(edited, { from, to, type, trackId: `track-${crypto.randomUUID()}` }, assertScenes);
  Object.assign(state, edited);
}
