/** The list of what agents did, newest first, and the large view of one entry. The project service keeps the entries. */
import { dateLocale, t } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';
import { type Bridge, bridge } from '../link/bridge.ts';
import { seekTo } from '../session/clock.ts';
import { type AgentActivity, panels } from '../session/panels.ts';
import { session } from '../session/session.ts';

/** The most entries that the list keeps. */
const AGENT_LOG_MAX = 500;
const MORE = 'agent-more';

/** What an item of the list shows. */
interface Entry {
  text: string;
  time: string;
  /** The address of its picture. */
  url: string | null;
  action: AgentActivity['action'] | null;
  /** Whether the project's log has it, too. */
  isStored: boolean;
}

const entries = new WeakMap<Element, Entry>();

const list = () => control('agentLog');
const items = () => Array.from(list().children).filter((item) => !item.classList.contains(MORE));

/** Shows an entry and has it kept with the project. */
export function logAgent({ text, picture = null, action, seek }: AgentActivity): void {
  const b = bridge;
  // The large view goes on to the next picture only while the person is at the latest one.
  const current = list().querySelector('[aria-current="true"]');
  const latest = items().find((item) => entries.get(item)?.url);
  const follows = !current || current === latest;
  const isStored = b !== null && !b.initializing && !b.error;
  const item = agentLogItem({
    text,
    time: logTime(new Date()),
    url: picture && URL.createObjectURL(picture),
    action: seek === undefined ? (action ?? null) : seekAction(seek),
    isStored,
  });
  list().prepend(item);
  if (picture && follows) showAgentItem(item);
  const surplus = items().slice(AGENT_LOG_MAX);
  for (const old of surplus) removeItem(old);
  if (!isStored) return;
  if (surplus.length) offerMore(b);
  // The list is worth having without the log, too.
  void keepEntry(b, { text, picture, seek }).catch(() => {});
}

async function keepEntry(
  { client }: Bridge,
  { text, picture, seek }: Pick<AgentActivity, 'text' | 'picture' | 'seek'>,
): Promise<void> {
  const image = picture && (await client.saveAgentImage(picture));
  await client.addAgentLog({
    time: new Date().toISOString(),
    text,
    ...(image && { image }),
    ...(seek !== undefined && { seek }),
  });
}

function removeItem(item: Element): void {
  const { url } = entries.get(item) ?? {};
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url);
  item.remove();
}

/** Goes to a time by the project's frame rate at the moment of the click. */
function seekAction(seconds: number): NonNullable<AgentActivity['action']> {
  return {
    label: t('이 위치로 이동'),
    run() {
      seekTo(seconds * session.state.fps);
      panels.timeline?.revealPlayhead();
    },
  };
}

/** The time of day, with the day before it when that isn't today. */
function logTime(date: Date): string {
  const time = date.toLocaleTimeString(dateLocale, {
    ...{ hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' },
  });
  if (date.toDateString() === new Date().toDateString()) return time;
  return `${date.toLocaleDateString(dateLocale, { month: 'short', day: 'numeric' })} ${time}`;
}

function agentLogItem(entry: Entry): HTMLLIElement {
  const { text, time, url, action } = entry;
  const item = document.createElement('li');
  item.tabIndex = 0;
  const line = document.createElement('p');
  const when = document.createElement('time');
  when.textContent = time;
  line.append(when, ` ${text}`);
  item.append(line);
  if (url) {
    const image = document.createElement('img');
    Object.assign(image, { loading: 'lazy', alt: text, src: url });
    item.append(image);
  }
  if (action) item.append(actionButton(action));
  entries.set(item, entry);
  item.addEventListener('click', () => showAgentItem(item));
  item.addEventListener('keydown', (event) => {
    if (event.target !== item || !/^(?:Enter|Delete|Backspace)$/.test(event.key)) return;
    // Whoever wants to delete an entry doesn't mean the selected clip.
    event.preventDefault();
    if (event.key === 'Enter') showAgentItem(item);
  });
  return item;
}

function actionButton({ label, run }: NonNullable<AgentActivity['action']>): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'small line';
  button.textContent = label;
  button.addEventListener('click', (event) => {
    // The entry stays as it is, selected or not.
    event.stopPropagation();
    run();
  });
  return button;
}

function showAgentItem(item: Element): void {
  const entry = entries.get(item);
  if (!entry) return;
  for (const other of items()) other.ariaCurrent = String(other === item);
  showLarge(entry);
}

function showLarge({ text, time, url, action }: Omit<Entry, 'isStored'>): void {
  const image = control<HTMLImageElement>('agentViewImage');
  image.hidden = !url;
  if (url) Object.assign(image, { src: url, alt: text });
  else image.removeAttribute('src');
  control('agentViewCaption').textContent = `${time} ${text}`;
  control('agentViewActions').replaceChildren(...(action ? [actionButton(action)] : []));
}

/** The list of a project that was just opened. */
export function showStored(): void {
  for (const item of [...list().children]) removeItem(item);
  showLarge({ text: '', time: '', url: null, action: null });
  if (bridge) void loadAgentHistory(bridge);
}

/** Adds the next page of what was done before. */
async function loadAgentHistory(b: Bridge): Promise<void> {
  const offset = items().filter((item) => entries.get(item)?.isStored).length;
  const page = await b.client.agentLog({ offset }).catch(() => null);
  if (!page || bridge !== b) return;
  list().querySelector(`.${MORE}`)?.remove();
  for (const { time, text, image, seek } of page.entries) {
    const url = image ? b.client.agentImageUrl(image) : null;
    const action = typeof seek === 'number' ? seekAction(seek) : null;
    list().append(agentLogItem({ text, time: logTime(new Date(time)), url, action, isStored: true }));
  }
  if (page.more) offerMore(b);
}

/** The last row of the list, while the log has older entries. */
function offerMore(b: Bridge): void {
  if (list().querySelector(`.${MORE}`)) return;
  const row = document.createElement('li');
  row.className = MORE;
  const button = document.createElement('button');
  Object.assign(button, { type: 'button', className: 'small text-btn', textContent: t('이전 기록 더 보기') });
  button.addEventListener('click', () => {
    // A second press would bring the same page again.
    button.disabled = true;
    void loadAgentHistory(b).finally(() => {
      button.disabled = false;
    });
  });
  row.append(button);
  list().append(row);
}
