/** The platform's key-value storage for tests in Node.js; refuses like a browser when it is full. */
export class MemoryStorage implements Storage {
  readonly #texts = new Map<string, string>();
  #used = 0;

  constructor(private readonly limit = 5 * 1024 * 1024) {}

  get length(): number {
    return this.#texts.size;
  }

  clear(): void {
    this.#texts.clear();
    this.#used = 0;
  }

  getItem(key: string): string | null {
    return this.#texts.get(key) ?? null;
  }

  key(place: number): string | null {
    return [...this.#texts.keys()][place] ?? null;
  }

  removeItem(key: string): void {
    this.#used -= this.#sizeOf(key);
    this.#texts.delete(key);
  }

  setItem(key: string, text: string): void {
    const used = this.#used - this.#sizeOf(key) + key.length + text.length;
    if (used > this.limit) throw new DOMException('The storage is full', 'QuotaExceededError');
    this.#used = used;
    this.#texts.set(key, String(text));
  }

  #sizeOf(key: string): number {
    const text = this.#texts.get(key);
    return text === undefined ? 0 : key.length + text.length;
  }
}
