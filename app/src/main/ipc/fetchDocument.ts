import { type IncomingMessage, net } from 'electron';
import { needForeignAddress } from './foreignAddress';

/** 30 MiB, the largest document fetched or saved. */
export const MAX_DOC_SIZE = 31_457_280;

/** How long a server may send nothing before the fetch is given up. */
const SILENCE_MS = 60_000;
const MOST_REDIRECTS = 10;

interface Answer {
  response?: IncomingMessage;
  /** Where it sends us instead. */
  movedTo?: string;
}

function ask(url: string, signal: AbortSignal): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const request = net.request({ url, redirect: 'manual', credentials: 'omit' });
    signal.addEventListener('abort', () => {
      request.abort();
      reject(signal.reason);
    });
    request.on('redirect', (_status, _method, movedTo) => {
      resolve({ movedTo });
      request.abort();
    });
    request.on('response', response => resolve({ response }));
    request.on('error', reject);
    request.end();
  });
}

/** Follows redirects step by step, since each may lead where the first address must not. */
async function answerOf(url: string, signal: AbortSignal, left = MOST_REDIRECTS): Promise<IncomingMessage> {
  if (!/^https?:$/.test(new URL(url).protocol)) throw new Error('protocol');
  await needForeignAddress(url);
  const { response, movedTo } = await ask(url, signal);
  if (response) return response;
  if (!movedTo || left === 0) throw new Error('Too many redirects');
  return answerOf(movedTo, signal, left - 1);
}

const first = (value: string | string[] | undefined) => (Array.isArray(value) ? value[0] : value);

/** Pages may not reach the file storage's delivery network, so the host fetches documents for them. */
export async function fetchDocumentBuffer(url: string): Promise<{ bytes: Buffer; contentType: string }> {
  const abort = new AbortController();
  const giveUp = () => abort.abort(new Error('The server did not answer in time'));
  let silence = setTimeout(giveUp, SILENCE_MS);
  try {
    const response = await answerOf(url, abort.signal);
    const { statusCode, headers } = response;
    if (statusCode < 200 || statusCode >= 400) throw new Error(`HTTP ${statusCode}`);
    const contentType = first(headers['content-type'])?.split(',')[0] ?? '';
    const parts: Buffer[] = [];
    let size = 0;
    await new Promise<void>((resolve, reject) => {
      abort.signal.addEventListener('abort', () => reject(abort.signal.reason));
      response.on('data', part => {
        clearTimeout(silence);
        silence = setTimeout(giveUp, SILENCE_MS);
        size += part.length;
        if (size > MAX_DOC_SIZE) reject(new Error('Document exceeds size limit'));
        else parts.push(part);
      });
      response.on('end', resolve);
      response.on('error', reject);
      // The line broke within the document.
      response.on('aborted', () => reject(new Error('The document did not come whole')));
    });
    return { bytes: Buffer.concat(parts), contentType };
  } catch (error) {
    abort.abort(error);
    throw error;
  } finally {
    clearTimeout(silence);
  }
}
