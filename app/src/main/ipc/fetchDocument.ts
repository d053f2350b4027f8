import { net } from 'electron';

/** 30 MiB, the largest document fetched or saved. */
export const MAX_DOC_SIZE = 31_457_280;

/** How long a server may send nothing before the fetch is given up. */
const SILENCE_MS = 60_000;

/** Pages may not reach the file storage's delivery network, so the host fetches documents for them. */
export async function fetchDocumentBuffer(url: string): Promise<{ bytes: Buffer; contentType: string }> {
  const abort = new AbortController();
  const giveUp = () => abort.abort(new Error('The server did not answer in time'));
  let silence = setTimeout(giveUp, SILENCE_MS);
  try {
    const response = await net.fetch(url, { signal: abort.signal, credentials: 'omit' });
    if (response.status < 200 || response.status >= 400) throw new Error(`HTTP ${response.status}`);
    const contentType = response.headers.get('content-type')?.split(',')[0] ?? '';
    const parts: Uint8Array[] = [];
    let size = 0;
    const reader = response.body?.getReader();
    for (let read = await reader?.read(); read && !read.done; read = await reader?.read()) {
      clearTimeout(silence);
      silence = setTimeout(giveUp, SILENCE_MS);
      size += read.value.length;
      if (size > MAX_DOC_SIZE) throw new Error('Document exceeds size limit');
      parts.push(read.value);
    }
    return { bytes: Buffer.concat(parts), contentType };
  } catch (error) {
    abort.abort();
    throw error;
  } finally {
    clearTimeout(silence);
  }
}
