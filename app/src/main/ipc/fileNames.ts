import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';

const FORBIDDEN = /[/\\:*?"<>|]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what must go
const FORBIDDEN_OR_CONTROL = /[/\\:*?"<>|\x00-\x1f]/g;

/** A name to suggest in a dialog, where the user still decides. */
export function suggestedName(name: string): string {
  return name.replace(FORBIDDEN, '_').slice(0, 200);
}

/** A plain file name that cannot leave its folder. */
export function safeFileName(name: unknown, fallback: string): string {
  const given = typeof name === 'string' && name !== '' ? name : fallback;
  return given.replace(FORBIDDEN_OR_CONTROL, '_').replace(/^\.+/, '').slice(0, 200) || fallback;
}

const EXT_BY_TYPE: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
  'image/gif': '.gif',
  'application/pdf': '.pdf',
};

/** "Letter of Dr. Kim" and "Scan 3.2" have dots, but no ending to take away. */
const ENDING = /\.(?=\d*[a-z])[a-z\d]{1,5}$/i;

/** The storage turns most uploaded images into JPEG but keeps their old names, so the served type decides. */
export function withTypeExt(name: string, contentType: string): string {
  const extension = EXT_BY_TYPE[contentType.split(';')[0]!.trim().toLowerCase()];
  const lower = name.toLowerCase();
  if (!extension || lower.endsWith(extension)) return name;
  if (extension === '.jpg' && lower.endsWith('.jpeg')) return name;
  return name.replace(ENDING, '') + extension;
}

/** The name, or the first of "name (2)", "name (3)" … that is not taken. */
export function freeName(name: string, taken: (name: string) => boolean): string {
  const { name: stem, ext } = parse(name);
  let free = name;
  for (let count = 2; taken(free); count++) free = `${stem} (${count})${ext}`;
  return free;
}

/** A name for a new folder; a dot in it begins no extension. */
export function freeFolder(parent: string, name: string): string {
  let free = name;
  for (let count = 2; existsSync(join(parent, free)); count++) free = `${name} (${count})`;
  return free;
}
