import type { Plugin } from 'vite';

const STAND_IN = `
  const nothing = new Proxy(function () { return null; }, { get: (target, name) => (name in target ? target[name] : nothing) });
  module.exports = new Proxy({}, { get: (_, name) => name === '__esModule' || nothing });
`;

/**
 * Lets the pages be tried while a file that the page imports is still being written: until then, whatever
 * it will export draws and does nothing, and the terminal says so. Builds for installers fail instead, as does the type check.
 */
export function tolerateMissing(): Plugin {
  return {
    name: 'tolerate-missing',
    async resolveId(id, importer, options) {
      if (!/^[#.]/.test(id) || !importer) return undefined;
      const found = await this.resolve(id, importer, { ...options, skipSelf: true });
      if (found) return found;
      console.warn(`Missing: ${id}, imported by ${importer}`);
      return `\0missing:${id}`;
    },
    load: id => (id.startsWith('\0missing:') ? STAND_IN : undefined),
  };
}
