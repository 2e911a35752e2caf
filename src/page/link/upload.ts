/** Sends a file and tells how far it is, of which `fetch` says nothing until all of it has arrived. */
import type { OnProgress } from '../kit/work-panel.ts';

/** Fails as `fetch` does when no answer comes. */
export function upload(
  address: string,
  { method, headers, body }: { method: string; headers: Readonly<Record<string, string>>; body: Blob },
  onProgress: OnProgress,
): Promise<Response> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, address);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => {
      onProgress(loaded / total).catch((error) => {
        reject(error);
        request.abort();
      });
    };
    request.onload = () => resolve(new Response(request.responseText || null, { status: request.status }));
    request.onerror = () => reject(new TypeError('Failed to fetch'));
    request.send(body);
  });
}
