/** How a page and the host process reach each other; values cross as text. */
export interface Port {
  invoke(channel: string, packed: string): Promise<string>;
  listen(receive: (channel: string, packed: string) => void): void;
}

/**
 * Runs in the page, before its own scripts: offers what the bridge script imports from "electron". It is sent
 * there as text, so it may use nothing from outside itself.
 */
function pageElectron(port: Port) {
  type Listener = (event: object, ...values: unknown[]) => void;

  function toBase64(bytes: ArrayLike<number>): string {
    let text = '';
    for (let start = 0; start < bytes.length; start += 32_768) {
      const part = Array.prototype.slice.call(bytes, start, start + 32_768) as number[];
      text += String.fromCharCode(...part);
    }
    return btoa(text);
  }

  const isByte = (value: unknown) =>
    Number.isInteger(value) && (value as number) >= 0 && (value as number) < 256;

  /** Bytes would be four to ten times as long as JSON numbers. */
  function pack(values: unknown[]): string {
    return JSON.stringify(values, (_key, value: unknown) => {
      if (value instanceof ArrayBuffer) return { '~bytes': toBase64(new Uint8Array(value)) };
      if (ArrayBuffer.isView(value)) {
        return { '~bytes': toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) };
      }
      if (Array.isArray(value) && value.length > 64 && value.every(isByte))
        return { '~list': toBase64(value) };
      return value;
    });
  }

  function unpack(text: string): unknown {
    return JSON.parse(text, (_key, value: unknown) => {
      const packed =
        typeof value === 'object' && value !== null ? (value as { '~bytes'?: string })['~bytes'] : undefined;
      return typeof packed === 'string'
        ? Uint8Array.from(atob(packed), letter => letter.charCodeAt(0))
        : value;
    });
  }

  const listeners = new Map<string, Set<Listener>>();
  port.listen((channel, packed) => {
    const values = unpack(packed) as unknown[];
    for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, ...values);
  });

  return {
    ipcRenderer: {
      invoke: async (channel: string, ...values: unknown[]) =>
        unpack(await port.invoke(channel, pack(values))),
      on(channel: string, listener: Listener) {
        listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      },
      removeListener(channel: string, listener: Listener) {
        listeners.get(channel)?.delete(listener);
      },
    },
    contextBridge: {
      exposeInMainWorld(name: string, api: object) {
        for (const group of Object.values(api)) Object.freeze(group);
        Object.defineProperty(window, name, { value: Object.freeze(api), enumerable: true });
      },
    },
  };
}

/** The script that gives a page its bridge: `port` is the text of a function that makes the page's port. */
export function bridgeScript(bridgeCode: string, port: string, argument: unknown): string {
  return `(() => {
const port = (${port})(${JSON.stringify(argument)});
if (!port) return;
const electron = (${pageElectron.toString()})(port);
const module = { exports: {} };
((module, exports, require) => {
${bridgeCode}
})(module, module.exports, () => electron);
})();`;
}

/** The host's side of the packing above. */
export function packForPage(value: unknown): string {
  return JSON.stringify(value ?? null, function (this: Record<string, unknown>, key, converted: unknown) {
    const given = this[key];
    return given instanceof Uint8Array ? { '~bytes': Buffer.from(given).toString('base64') } : converted;
  });
}

export function unpackFromPage(text: string): unknown[] {
  return JSON.parse(text, (_key, value: unknown) => {
    if (typeof value !== 'object' || value === null) return value;
    const { '~bytes': bytes, '~list': list } = value as Record<string, unknown>;
    if (typeof bytes === 'string') return new Uint8Array(Buffer.from(bytes, 'base64'));
    if (typeof list === 'string') return [...Buffer.from(list, 'base64')];
    return value;
  }) as unknown[];
}
