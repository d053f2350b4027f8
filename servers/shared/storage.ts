import { randomUUID, timingSafeEqual } from 'node:crypto';
import { refuse } from '../kit/answers';
import type { Call, Upload } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { World } from '../kit/world';

export interface StoredFile {
  _id: string;
  name: string;
  type: string;
  size: number;
  purpose: string;
  uploadedBy: string;
  facilityId: string;
}

const LIFETIME = 3_600_000;

/** Keeps an uploaded file and answers its key, with an address to show it at once. */
export async function storeFile(call: Call, purpose: string, file: Upload | undefined, more: Fields = {}) {
  if (!file || file.bytes.length === 0) refuse(400, 'Choose a file to upload');
  const ending = /\.\w{1,8}$/.exec(file.name)?.[0].toLowerCase() ?? '';
  const _id = `${purpose}/${randomUUID()}${ending}`;
  await call.world.keepBytes(_id, file.bytes);
  const { name, type } = file;
  const by = { uploadedBy: call.user._id, facilityId: call.facilityId };
  call
    .table<StoredFile>('files:objects')
    .add({ _id, name, type, size: file.bytes.length, purpose, ...by, ...more });
  return { key: _id, fileName: name, mimeType: type, size: file.bytes.length, url: addressOf(call, _id) };
}

const signatureOf = (world: World, key: string, expires: string) => world.sign(`${key}\n${expires}`);

/** Opens one thing for a while to whoever holds the address: `isSigned` knows it again. */
export function signedQuery(world: World, key: string, lifetime = LIFETIME): string {
  const expires = String(Date.now() + lifetime);
  return `expires=${expires}&Signature=${signatureOf(world, key, expires)}`;
}

/** An address that shows the file for an hour to whoever holds it; none for a key that nobody stored. */
export function addressOf(
  call: Pick<Call, 'world' | 'table' | 'headers'>,
  keyOrAddress: string,
): string | undefined {
  const start = `/${call.world.name}/files/`;
  const path = /^https?:/.test(keyOrAddress) ? new URL(keyOrAddress).pathname : keyOrAddress;
  const key = path.startsWith(start) ? decodeURIComponent(path.slice(start.length)) : path;
  if (!call.table('files:objects').get(key)) return undefined;
  const query = signedQuery(call.world, key);
  return `http://${call.headers.host}${start}${key.split('/').map(encodeURIComponent).join('/')}?${query}`;
}

export function isSigned({ world, query }: Call, key: string): boolean {
  const [given, right] = [query.Signature ?? '', signatureOf(world, key, query.expires ?? '')].map(each =>
    Buffer.from(each),
  );
  return (
    given!.length === right!.length && timingSafeEqual(given!, right!) && Number(query.expires) > Date.now()
  );
}
