import { existsSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { CommandFailure } from './CommandFailure.ts';
import { serveOneOffPage } from './oneOffPage.ts';
import type { StaticServer } from './staticServer.ts';

function entryCode(file: string, exportName: string | undefined): string {
  return `
    import { createElement, StrictMode } from 'react';
    import { createRoot } from 'react-dom/client';
    import { VeltoProvider } from '#ui/theme/VeltoProvider';
    import * as examples from ${JSON.stringify(file)};
    const wanted = ${JSON.stringify(exportName ?? '')};
    const name = wanted || Object.keys(examples).find(each => /^[A-Z]/.test(each)) || 'default';
    const Example = examples[name];
    if (!Example) throw new Error('No component ' + name + '; there are: ' + Object.keys(examples).join(', '));
    const page = createElement(VeltoProvider, null, createElement(Example));
    createRoot(document.getElementById('root')).render(createElement(StrictMode, null, page));
  `;
}

/** Serves one exported component, inside the theme, as a page of its own. */
export async function serveComponent(file: string, settings: object): Promise<StaticServer> {
  const [path = '', exportName] = file.split('#');
  const guest = resolve(path);
  if (!existsSync(guest)) throw new CommandFailure(`There is no file ${path}.`);
  return serveOneOffPage({ title: basename(guest), code: entryCode(guest, exportName), settings, guest });
}
