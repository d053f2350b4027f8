import log from 'electron-log/main';

log.transports.file.level = 'info';
// The host's log is no business of the pages.
log.transports.ipc.level = false;

export { log };

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** An address fit for the log: signed addresses and links carry their secrets behind "?" and "#". */
export function addressForLog(address: string): string {
  if (!URL.canParse(address)) return address.replace(/[?#].*$/s, '').slice(0, 200);
  const url = new URL(address);
  if (url.protocol === 'data:' || url.protocol === 'javascript:') return url.protocol;
  url.search = '';
  url.hash = '';
  url.username = '';
  url.password = '';
  return url.href.slice(0, 500);
}
