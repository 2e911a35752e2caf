/** Finds what a person can press in the editor. The page gets the text of this function, so it uses nothing from outside. */
import type { Step, Way } from './command.ts';

/**
 * What the next step may be: anything, a tab, a clip or effect to work on, another clip to select, a time to go to, or what the
 * open menu or dialog offers.
 */
export type Choice = 'any' | 'tab' | 'clip' | 'more clips' | 'time' | 'menu' | 'dialog';

export interface Place {
  x: number;
  y: number;
  /** The name of the window that a panel stands in by itself, else nothing. */
  panel: string;
}

export interface PageCommands {
  list(choice: Choice): Step[];
  /** What leads to the clips, effects and tabs that are chosen now. */
  chosen(): Step[];
  /** Where the step of the last list is to be pressed; null when it is out of reach. */
  place(index: number): Place | null;
  /** Does steps of the last list without mouse and keyboard, which take ten times as long. */
  change(indexes: readonly number[]): void;
  /** What lies over the editor and waits for an answer. */
  open(): 'menu' | 'dialog' | null;
  /** Presses the main button of a dialog, unless that has not helped, and tells what is still to do, and in which window. */
  answer(hasTried: boolean): { todo: 'type' | 'leave' | 'look again'; panel: string } | null;
  /** Gives the focus to the clip or effect that is selected, and tells in which window that is. */
  focusSelected(): string;
  /** The state of the shown controls that the editor remembers for the person, whatever the project. */
  settings(): Record<string, string>;
}

declare global {
  interface Window {
    commands: PageCommands;
  }
}

export function findCommands(): void {
  const things = {
    clip: '.layer-range',
    effect: '.timeline-bar:not(.layer-range)',
    row: '.timeline-track[data-track-id]',
    scene: '.scene-bar',
    marker: '[data-marker-id]',
    asset: '[data-asset-key]',
    shelf: '#assets',
    canvas: '#canvas',
    'stage clip': '.placement',
  };
  /** What is only pulled. */
  const handles = {
    edge: '.layer-range .time-handle',
    'effect edge': '.timeline-bar:not(.layer-range) .time-handle',
    'scene edge': '[data-scene-edge]',
    handle: '#canvas :is([data-corner], [data-pinned-corner], [data-motion-handle])',
    guide:
      '#stage :is(.canvas-handle:not([data-pin], [data-corner], [data-pinned-corner], [data-motion-handle]), ' +
      '[data-mgrab], [data-rotclip], [data-focus-handle], [data-gcorner], [data-canvas-edge])',
    dial: '#lightDial',
    'output range': '[data-range-edge]',
    // While a shape is drawn by hand.
    pen: '.freehand-drawing #canvas',
  };
  const grips = { grip: '.track-drag-handle' };
  const typed = { words: '[contenteditable=true]' };
  const numbers = { number: '#inspector [type=number]' };
  /** Browsers open windows only for a hand. */
  const doors = { panel: '.panel-window-action' };
  /** Points that also have a menu, or do something when they are pressed. */
  const points = {
    divider: '[role=separator]',
    'key frame': '.kf-dot',
    'sound curve': '.envelope-point, .envelope-bend, .envelope-hit',
    pin: '[data-pin]',
  };
  const { clip, effect, scene, marker, asset, row, shelf, canvas, 'stage clip': placed } = things;
  const usedWays: [selectors: Record<string, string>, Way[]][] = [
    [things, ['right-click']],
    [{ asset }, ['double-click', 'drop', 'drop first', 'drop on stage']],
    [{ row, shelf, canvas }, ['drop film', 'drop files', 'drop project']],
    [{ clip, effect, scene, marker }, ['drag', 'drag back', 'drag down', 'double-click']],
    [{ canvas, 'stage clip': placed }, ['click', 'double-click', 'drag']],
    [{ clip, effect, scene }, ['drag far', 'drag far back', 'drag far down']],
    [{ clip, effect }, ['drag far up']],
    [
      { clip, effect, 'stage clip': placed },
      ['drag slowly', 'drag with Alt', 'drag with Shift', 'drag with Escape'],
    ],
    [grips, ['drag down', 'drag up']],
    [typed, ['type']],
    [numbers, ['begin', 'begin and give up']],
    [doors, ['click']],
    [handles, ['drag', 'drag back']],
    [points, ['drag', 'drag back', 'click', 'double-click', 'right-click']],
  ];
  const areas = {
    menubar: '.menubar',
    library: '#assetPane',
    settings: '#inspector',
    timeline: '.timeline-card',
    stage: 'main',
  };
  const choices = {
    tab: '.asset-tab, .group-tab, .tab',
    clip: '.timeline-bar',
    'more clips': '.layer-range',
    time: '.tick:not(.minor)',
    menu: '[role=menu] button',
    dialog:
      'dialog:modal :is(button:not([data-step]), canvas, .crop-rect i, select, input:not([type=file], [type=search]), textarea)',
  };
  // Things have their own ways, and layers their own choice. The rest leads away from the project or is used by the test.
  const otherwise = [
    '[role=tab], .timeline-bar, .scene-bar, [data-asset-key], [data-menu=help], dialog *, [role=menu] *',
    '#render, #save, #saveOptions, #undo, #redo, #openHistory, #themeToggle, #aiButton, #exportStart',
    ...[handles, grips, points, doors].flatMap((selectors) => Object.values(selectors)),
  ].join();
  const leadsAway = new RegExp(
    '^(Open\\b(?! the group| this panel)|Start window|Settings|Undo|Redo|Export( used.*)?$|Save (VBRV|a copy)|Convert|Copy for AI|' +
      'AI search|Auto|Edit by script|Restore|Cancel|Close$|Home$|Full ?screen|Play\\b|Pause)|new project|日本語|한국어',
    'i',
  );

  const remembered =
    '.asset-tab, #assetSortSelect, #assetUnusedToggle, #assetLayoutToggle, #assetViewGrid, #assetViewList, ' +
    '#playheadLock, #timelineDensity, #grid, #aiAutoOpen';

  type Found = [Way, on: string, HTMLElement];
  let found: Found[] = [];
  /** The editor's, and those of panels that were moved out of it. */
  const windows = new Set<Window>([window]);
  const open = window.open.bind(window);
  window.open = (...how) => {
    const opened = open(...how);
    if (opened) windows.add(opened);
    return opened;
  };
  const documents = () => [...windows].filter(({ closed }) => !closed).map((one) => one.document);
  const all = (selector: string) =>
    documents().flatMap((one) => [...one.querySelectorAll<HTMLElement>(selector)]);
  const panelOf = ({ ownerDocument: { defaultView } }: Element) =>
    defaultView === window ? '' : defaultView!.name;
  const isShown = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true }) &&
    !element.matches(':disabled, [aria-disabled=true]');
  const cornerOf = (data: DOMStringMap) =>
    data.corner ?? data.pinnedCorner ?? data.motionHandle ?? data.rangeEdge ?? data.canvasEdge ?? data.handle;
  /** What it is called, without the keys and the explanation below. */
  function wordsOf(element: HTMLElement): string {
    const { rangeName, name, edge, ...data } = element.dataset;
    const handle = edge && `${element.parentElement!.dataset.rangeName} ${edge}`;
    // biome-ignore lint/performance/useDomNodeTextContent: the shown lines are what tells them apart.
    const shown = element.localName === 'select' ? '' : element.innerText?.replace(/^✓\s*/, '');
    const pictured = element.matches(placed) && element.querySelector('[aria-label]')?.ariaLabel;
    const words =
      rangeName ||
      name ||
      pictured ||
      handle ||
      cornerOf(data) ||
      element.ariaLabel ||
      shown ||
      element.title ||
      element.id;
    return words.trim().split('\n')[0]!;
  }
  const nameOf = (element: HTMLElement) => wordsOf(element).slice(0, 50);

  /** Finds the names that people and films have given to these, the longest first. */
  function namesOf(selector: string, around: RegExp): RegExp {
    const names = all(selector)
      .map((thing) => wordsOf(thing).replace(around, ''))
      .filter((name) => name.length > 2)
      .sort((a, b) => b.length - a.length)
      .map((name) => name.replace(/\W/g, '\\$&'));
    return names.length ? new RegExp(`(?<![A-Za-z])(${names.join('|')})(?![A-Za-z])`, 'g') : /(?!)/g;
  }
  const givenNames = () => ({
    clips: namesOf(`${things.clip}, ${things.asset}, ${things.scene}, ${things.marker}`, /^Asset: /),
    rows: namesOf(`${things.effect}, .rename-button`, /^Rename | (effect )?track$/g),
  });

  function generalName(element: HTMLElement, { clips, rows }: ReturnType<typeof givenNames>): string {
    if (Object.values(things).some((selector) => element.matches(selector))) return '';
    if (element.matches(Object.values(handles).join())) {
      const { edge, ...data } = element.dataset;
      return (
        edge ?? cornerOf(data)?.replace(/\d+/, '#') ?? (Object.keys(data).join(' ') || element.className)
      );
    }
    // The same tab leads to other settings of another kind of clip.
    if (element.matches(`${areas.settings} [role=tab]`)) {
      const [clip] = all(`${things.clip}[aria-pressed=true]`);
      return `${wordsOf(element)} of ${clip ? withMedia('clip', clip) : 'nothing'}`;
    }
    // A clip may be called as an effect or a shape is, which the library adds.
    const isOwn = element.closest(`${areas.library}, ${areas.settings}`) && !element.closest(things.shelf);
    const name = isOwn ? wordsOf(element) : wordsOf(element).replace(clips, '…');
    return (element.closest(areas.timeline) ? name.replace(rows, '…') : name)
      .slice(0, 50)
      .replace(/[\d.]+/g, '#')
      .replace(/\s+/g, ' ')
      .replace(/[“"].*[”"]/, '“…”');
  }

  function wayOf(element: Element): Way {
    if (element.matches('canvas, .crop-rect i')) return 'drag';
    if (element.matches('select, [type=color]')) return 'choose';
    if (element.matches('[type=number], [type=range]')) return 'raise';
    return element.matches('textarea, [type=text]') ? 'fill' : 'click';
  }
  /** All effects are moved in the same way. */
  const withMedia = (kind: string, { dataset }: HTMLElement, way: Way = 'click') =>
    `${kind} ${dataset.media ?? (/^drag|^double/.test(way) ? '' : dataset.rangeName) ?? ''}`.trim();

  function anything(): Found[] {
    for (const part of all('#inspector details:not([open])')) part.toggleAttribute('open', true);
    const used = usedWays.flatMap(([selectors, ways]) =>
      Object.entries(selectors).flatMap(([kind, selector]) =>
        all(selector).flatMap((element) =>
          ways.map((way): Found => [way, withMedia(kind, element, way), element]),
        ),
      ),
    );
    const controls = all('button, select, textarea, input:not([type=file], [type=search])')
      .filter((element) => !element.matches(otherwise))
      .flatMap((element) => {
        const area = Object.entries(areas).find(([, selector]) => element.closest(selector));
        const way = wayOf(element);
        const ways: Way[] = way === 'raise' ? [way, 'highest', 'lowest'] : [way];
        return ways.map((one): Found => [one, area?.[0] ?? 'page', element]);
      });
    return [...used, ...controls];
  }

  function offered(choice: Exclude<Choice, 'any'>): Found[] {
    return all(choices[choice]).map((element) => {
      const kind = (['clip', 'effect'] as const).find((one) => element.matches(things[one]));
      const way = choice === 'more clips' ? 'control-click' : wayOf(element);
      return [way, kind ? withMedia(kind, element) : choice, element];
    });
  }

  function give(control: HTMLSelectElement | HTMLInputElement, value: string): void {
    control.value = value;
    for (const type of ['input', 'change']) control.dispatchEvent(new Event(type, { bubbles: true }));
  }

  const COLORS = ['#3377aa', '#ffcc00'];
  function valuesOf(control: HTMLSelectElement | HTMLInputElement): string[] {
    if (!('options' in control)) return COLORS;
    return [...control.options].filter((entry) => !entry.disabled && !entry.hidden).map(({ value }) => value);
  }

  /** The browser's own lists and colour pickers take no input, so their next value is set. */
  function chooseNext(control: HTMLSelectElement | HTMLInputElement): void {
    const values = valuesOf(control);
    const next = values[(values.indexOf(control.value) + 1) % values.length];
    if (next !== undefined) give(control, next);
  }

  function toSteps(these: readonly Found[]): Step[] {
    const given = givenNames();
    return these.map(([way, on, element]) => ({
      ...{ way, on, name: nameOf(element) },
      general: on in numbers ? '' : generalName(element, given),
    }));
  }

  const commands: PageCommands = {
    list(choice) {
      // The bars of effects.
      const closed = choice === 'clip' ? all('.caret[aria-expanded=false]:has(.effect-count)') : [];
      for (const caret of closed) caret.click();
      const isSafe = (element: HTMLElement) => /clip/.test(choice) || !leadsAway.test(nameOf(element));
      found = (choice === 'any' ? anything() : offered(choice)).filter(
        ([, , element]) => isShown(element) && isSafe(element),
      );
      return toSteps(found);
    },
    chosen() {
      const isChosen = ([, , element]: Found) =>
        isShown(element) && (element.ariaPressed === 'true' || element.ariaSelected === 'true');
      const clips = offered('clip')
        .filter(isChosen)
        .map(([way, on, element], index): Found => {
          const isFurther = index > 0 && element.matches(things.clip);
          return [isFurther ? 'control-click' : way, on, element];
        });
      return toSteps([...clips, ...offered('tab').filter(isChosen)]);
    },
    place(index) {
      const [way, , element] = found[index]!;
      if (way === 'choose') chooseNext(element as HTMLInputElement);
      element.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' });
      const { left, top, width, height } = element.getBoundingClientRect();
      const from = Math.max(left, 0);
      const page = element.ownerDocument;
      const to = Math.min(left + width, page.defaultView!.innerWidth);
      const shares = [
        [0.5, 0.5],
        [0.3, 0.5],
        [0.8, 0.5],
        [0.5, 0.85],
        [0.95, 0.9],
        [0.1, 0.2],
      ] as const;
      const points = shares.map(([x, y]) => ({ x: from + (to - from) * x, y: top + height * y }));
      const hits = points.map(({ x, y }) => page.elementFromPoint(x, y));
      const within = hits.findIndex(
        (hit) =>
          element.contains(hit) ||
          hit?.closest('label')?.contains(element) ||
          // The ruler takes the press for its marks.
          (element.matches(choices.time) && hit?.matches('.timeline-ruler')),
      );
      // What lies in a list has a menu of its own.
      const point = points[hits.indexOf(element)] ?? points[within];
      return point ? { ...point, panel: panelOf(element) } : null;
    },
    change(indexes) {
      for (const [way, , element] of indexes.map((index) => found[index]!)) {
        // The one before may have taken it away.
        if (!isShown(element)) continue;
        const control = element as HTMLInputElement;
        const { value, min, max, step } = control;
        if (way === 'click') control.click();
        else if (way === 'choose') chooseNext(control);
        else if (way === 'fill') give(control, 'Name');
        else if (way === 'raise') give(control, String(Number(value) + (Number(step) || 1)));
        else give(control, way === 'highest' ? max || '99999' : min || '-99999');
      }
    },
    open() {
      if (all('[role=menu]').some(isShown)) return 'menu';
      return all('dialog:modal').length ? 'dialog' : null;
    },
    answer(hasTried) {
      const named = 'input[type=text], input:not([type]), textarea';
      const field = documents().find(({ activeElement }) => activeElement?.matches(named))?.activeElement;
      if (field) return { todo: 'type', panel: panelOf(field) };
      const buttons = all('dialog:modal button:enabled');
      const main =
        buttons.find((button) => button.matches('.main')) ??
        buttons.find((button) => !/cancel|close/i.test(button.textContent));
      if (!hasTried && main) {
        main.click();
        return { todo: 'look again', panel: '' };
      }
      const left = all(`[role=menu], dialog:modal, ${typed.words}`).find(isShown);
      return left ? { todo: 'leave', panel: panelOf(left) } : null;
    },
    focusSelected() {
      // An effect comes with its clip.
      const selected = all('.timeline-bar[aria-pressed=true]').findLast(isShown);
      selected?.focus();
      return selected ? panelOf(selected) : '';
    },
    settings() {
      const states = all(remembered)
        .filter(isShown)
        .map((element): [string, string] => {
          const { value, checked } = element as HTMLInputElement;
          const { ariaPressed, ariaSelected } = element;
          return [element.id || nameOf(element), [ariaPressed ?? ariaSelected, checked, value].join(' ')];
        });
      const sizes = ['library', 'settings', 'timeline'].map((name): [string, string] => {
        const { width, height } = all(areas[name as keyof typeof areas])[0]!.getBoundingClientRect();
        return [`size of ${name}`, `${Math.round(width)} × ${Math.round(height)}`];
      });
      // The desktop keeps whether it is dark, and shows it as the system's choice.
      const isDark = matchMedia('(prefers-color-scheme: dark)').matches;
      const theme = document.documentElement.dataset.theme ?? (isDark ? 'dark' : 'light');
      return { ...Object.fromEntries([...states, ...sizes]), theme };
    },
  };
  window.commands = commands;
}
