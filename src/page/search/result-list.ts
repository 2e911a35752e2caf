/** The cards of what the timeline search has found. Their pictures come as they are scrolled into view. */
import { localized, onLocaleChange, t } from '#core/language/i18n.ts';
import { windowOf } from '../kit/elements.ts';
import { keyed, showIn, type View, view } from '../kit/view.ts';
import { showPreviews } from './result-previews.ts';
import { type ShownHit, timelineSearchSections } from './result-sections.ts';
import type { TimelineHit, TimelineMatches } from './timeline-search.ts';

const KINDS = localized(() => ({ scene: t('씬'), group: t('그룹'), clip: t('클립') }));
/** Cards whose pictures are made together. */
const TOGETHER = 4;
/** How far below the visible cards pictures are made already. */
const AHEAD = '120px';
/**
 * How long each frame stays.
 */
const FRAME_MS = 1000;

/**
 * What is known of a card beyond its hit. It outlives a rendering, so pictures that have arrived
 * aren't lost when the list is drawn again.
 */
interface Card {
  hit: TimelineHit | ShownHit;
  /** Addresses of its picture and of those beside it. */
  picture: string;
  /**
   * Empty until they arrive; a card without frames never plays.
   */
  frames: string[];
  /**
   * Set when the batch of the card has ended without a picture; until then the card says that it
   * is loading.
   */
  failed: boolean;
}

export interface ResultActions {
  seek(hit: TimelineHit): void;
  listen(hit: TimelineHit): void;
}

/**
 * `show` draws the cards and observes their pictures; those that come near the visible part join
 * `waiting`, and `makePictures` works that off in batches. Each arrival changes a `Card` and draws
 * the whole list again from `found`.
 */
export function createResultList(root: HTMLElement, { seek, listen }: ResultActions) {
  let cards = new Map<string, Card>();
  // Null while there is nothing to show; `render` then empties the root.
  let found: (ReturnType<typeof timelineSearchSections> & TimelineMatches) | null = null;
  // One for each set of results: `clear` aborts it, so that late pictures of an earlier search are
  // dropped.
  let controller = new AbortController();
  let observer: IntersectionObserver | null = null;
  let waiting: Card[] = [];
  let isMaking = false;
  // Object URLs keep their blobs in memory until they are revoked, so each one made is noted here
  // for `clear`.
  let urls: string[] = [];
  /** The card whose frames are shown in turn, and which of them. */
  let playing: { card: Card; frame: number; timer: number } | null = null;

  const cardOf = (target: EventTarget | null) =>
    cards.get((target as Element | null)?.closest<HTMLElement>('[data-hit]')?.dataset.hit ?? '');

  function address(blob: Blob): string {
    const url = URL.createObjectURL(blob);
    urls.push(url);
    return url;
  }

  // The cards must go along with the results: places such as `scenes-0` come again with the next
  // search and would otherwise show the old picture.
  function clear(): void {
    controller.abort();
    controller = new AbortController();
    observer?.disconnect();
    stopFrames();
    for (const url of urls) URL.revokeObjectURL(url);
    urls = [];
    waiting = [];
    cards = new Map();
    found = null;
    render();
  }

  function show(matches: TimelineMatches): void {
    clear();
    found = { ...matches, ...timelineSearchSections(matches) };
    // Has to come before the observing below, which needs the elements, and fills `cards`, in
    // which the observer looks up its targets.
    render();
    const { IntersectionObserver } = windowOf(root);
    observer = new IntersectionObserver(
      (entries, own) => {
        for (const { isIntersecting, target } of entries) {
          const card = isIntersecting && cardOf(target);
          if (!card) continue;
          // A picture is asked for once; scrolling away and back doesn't queue it again.
          own.unobserve(target);
          waiting.push(card);
        }
        void makePictures();
      },
      { root, rootMargin: AHEAD },
    );
    // Cards of sounds have no such element, so no preview is made for them.
    for (const element of root.querySelectorAll('.hit-picture')) observer.observe(element);
  }

  async function makePictures(): Promise<void> {
    // One loop at a time. Cards that are queued meanwhile are taken up by the loop that runs, also
    // after `clear` has put a new list in place.
    if (isMaking) return;
    isMaking = true;
    while (waiting.length) {
      const some = waiting.splice(0, TOGETHER);
      // Taken anew for each batch and held through it: after `clear`, `controller` is already that
      // of the next results.
      const { signal } = controller;
      const showPicture = (hit: TimelineHit, picture: Blob, frames: Blob[] = []) => {
        const card = some.find((other) => other.hit === hit);
        if (!card || signal.aborted) return;
        // May be called more than once for a hit, first with the picture alone and later with the
        // frames. What is there already is kept, so no second address is made for it.
        card.picture ||= address(picture);
        if (!card.frames.length) card.frames = frames.map(address);
        // Who waits for the picture has pointed at its card already.
        if (card === cardOf(root.querySelector('.hit:is(:hover, :focus)'))) startFrames(card);
        render();
      };
      await showPreviews(
        some.map(({ hit }) => hit),
        showPicture,
        signal,
      ).catch(() => {});
      // Judged only after the batch has ended or thrown; a card that got its picture before an
      // error keeps it.
      for (const card of some) card.failed = !card.picture;
      if (!signal.aborted) render();
    }
    isMaking = false;
  }

  function startFrames(card: Card | undefined): void {
    // `pointerover` comes again for every element inside a card, and without this the frames would
    // start over each time. Pointing at no card while one plays goes on and stops it.
    if (card === playing?.card) return;
    stopFrames();
    const { matchMedia, setInterval } = windowOf(root);
    if (!card?.frames.length || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const timer = setInterval(() => {
      // Wraps around: three frames go 0, 1, 2, 0. The first is shown at once, the second after one
      // interval.
      playing!.frame = (playing!.frame + 1) % card.frames.length;
      render();
    }, FRAME_MS);
    playing = { card, frame: 0, timer };
    render();
  }

  function stopFrames(): void {
    if (!playing) return;
    clearInterval(playing.timer);
    playing = null;
    render();
  }

  function cardView(hit: TimelineHit | ShownHit, place: string): View {
    // The first rendering makes the card and later ones find it by its place, with the pictures it
    // has got since.
    const known = cards.get(place) ?? { hit, picture: '', frames: [], failed: false };
    cards.set(place, known);
    const { kind, name, time, frame, membershipPath, range, evidence } = hit;
    // Such a hit was matched in more than one way, and is marked instead of being told apart by
    // its section.
    const isBoth = 'evidenceTypes' in hit && hit.evidenceTypes.length > 1;
    const path = membershipPath.map((around) => around.name).join(' › ');
    const label = `${KINDS[kind]} · ${name}`;
    return view(
      'button',
      { type: 'button', class: 'hit', title: path ? `${label}\n${path}` : label, 'data-hit': place },
      evidence !== 'audio' && pictureView(known),
      view(
        'span',
        { class: 'hit-text' },
        view('b', {}, label),
        view('span', {}, t('{0}초 · {1}프레임', time.toFixed(2), frame)),
        evidence === 'audio' &&
          view('span', {}, t('음성 구간 {0}–{1}초', range.start.toFixed(2), range.end.toFixed(2))),
        path && view('span', {}, path),
        isBoth && view('span', { class: 'hit-mark' }, t('요소·장면 일치')),
      ),
    );
  }

  function pictureView(card: Card): View {
    const { picture, frames, failed, hit } = card;
    // The index is valid because `startFrames` doesn't play a card without frames.
    const src = playing?.card === card ? frames[playing.frame] : picture;
    const label = hit.evidence === 'asset' ? t('요소 미리보기') : t('장면 미리보기');
    const missing = failed ? t('미리보기를 만들지 못했습니다.') : t('미리보기 불러오는 중…');
    return view(
      'span',
      { class: 'hit-picture' },
      src ? view('img', { src, alt: label }) : view('span', { class: 'hit-waits' }, missing),
    );
  }

  // `name` serves as class, as key and as the start of each place, so it must differ between
  // sections: the second hit of `scenes` is `scenes-1`.
  function section(title: string, name: string, hits: readonly (TimelineHit | ShownHit)[]): View {
    const cardViews = hits.map((hit, index) => {
      const place = `${name}-${index}`;
      const card = keyed(place, cardView(hit, place));
      // The card is a button itself and can't hold another, so the one for listening stands beside
      // it with the same place.
      if (hit.evidence !== 'audio') return card;
      const button = view(
        'button',
        { type: 'button', class: 'small line', 'data-listen': place },
        t('미리 듣기'),
      );
      return keyed(place, view('div', { class: 'heard-hit' }, card, button));
    });
    return keyed(
      name,
      view(
        'section',
        { class: `hits ${name}` },
        view('h3', {}, title),
        ...(hits.length ? cardViews : [view('p', { class: 'hint' }, t('일치하는 결과가 없습니다.'))]),
      ),
    );
  }

  function render(): void {
    if (!found) {
      showIn(root, []);
      return;
    }
    const { elements, scenes, audioMatches, pending, next } = found;
    // Before the first index, that nothing fits would be no answer.
    const isSearched = !next || !pending.length;
    showIn(root, [
      pending.length > 0 &&
        keyed(
          'pending',
          view(
            'p',
            { class: 'hint hits-pending' },
            t('아직 처리하지 않은 대상 {0}개가 있습니다. 색인을 업데이트하세요.', pending.length),
          ),
        ),
      isSearched && section(t('요소 일치'), 'elements', elements),
      isSearched && section(t('장면 일치'), 'scenes', scenes),
      audioMatches.length > 0 && section(t('음성 일치'), 'sounds', audioMatches),
    ]);
  }

  onLocaleChange(render);
  root.addEventListener('click', ({ target }) => {
    // Looked for first, as the button for listening lies outside the card and `cardOf` would find
    // nothing from there.
    const place = (target as Element).closest<HTMLElement>('[data-listen]')?.dataset.listen;
    const heard = place && cards.get(place);
    if (heard) return listen(heard.hit);
    const card = cardOf(target);
    if (card) seek(card.hit);
  });
  for (const type of ['pointerover', 'focusin'] as const) {
    root.addEventListener(type, ({ target }) => startFrames(cardOf(target)));
  }
  // `pointerleave` fires here only when the pointer leaves the whole list; between cards
  // `pointerover` does the change. When focus moves from card to card, `focusout` stops the one
  // before `focusin` starts the next.
  for (const type of ['pointerleave', 'focusout'] as const) root.addEventListener(type, stopFrames);

  return { show, clear };
}
