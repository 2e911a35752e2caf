/**
 * Tells a page where files that are dropped on it lie on the disk. Only the debugger knows, and the page needs the answer
 * at once: so it halts in the middle of its question, and goes on once the host has filled in the answer.
 */
import type { DevToolsSession } from './devtools.ts';

/** How long after the last sign of a drag the debugger stays. */
const STAY_MS = 30_000;

/** The page's side of the host calls this with the first sign of files over the page. */
export interface DroppedFiles {
  expect(): void;
}

export function resolveDroppedFiles(session: DevToolsSession): DroppedFiles {
  let timer: NodeJS.Timeout | undefined;

  async function answer(callFrameId: string): Promise<void> {
    const evaluate = (expression: string) =>
      session.send('Debugger.evaluateOnCallFrame', { callFrameId, expression });
    try {
      const { result } = await evaluate('file');
      const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId! });
      await evaluate(`answer.path = ${JSON.stringify(path)}`);
    } finally {
      await session.send('Debugger.resume');
    }
  }

  session.on(({ method, params }) => {
    if (method !== 'Debugger.paused') return;
    const [frame] = params.callFrames;
    const isQuestion = frame?.functionName === 'bridge.pathForFile';
    // A halt of the page's own means nothing here. A page that is gone needs no answer.
    (isQuestion ? answer(frame.callFrameId) : session.send('Debugger.resume')).catch(() => {});
  });

  return {
    expect() {
      clearTimeout(timer);
      timer = setTimeout(() => session.send('Debugger.disable').catch(() => {}), STAY_MS);
      timer.unref();
      session.send('Debugger.enable').catch(() => {});
    },
  };
}
