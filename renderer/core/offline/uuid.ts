const randomWord = () => Math.random().toString(36).slice(2, 11).padEnd(9, '0');

/** A new key by which a server recognises the repetitions of one write. */
export function createUuid(): string {
  const { crypto } = globalThis;
  if (typeof crypto?.randomUUID === 'function') return crypto.randomUUID();
  return `uuid_${Date.now()}_${randomWord()}_${randomWord()}`;
}
