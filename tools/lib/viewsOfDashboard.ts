import { type ESTree, type Plugin, parseSync, Visitor } from 'vite';

/** Whether this is written for other dashboards: `{ for: ['doctor'], … }`. */
function isForOthers(value: ESTree.Expression | null, dashboard: string): boolean {
  if (value?.type !== 'ObjectExpression') return false;
  return value.properties.some(
    each =>
      each.type === 'Property' &&
      each.key.type === 'Identifier' &&
      each.key.name === 'for' &&
      each.value.type === 'ArrayExpression' &&
      !each.value.elements.some(name => name?.type === 'Literal' && name.value === dashboard),
  );
}

/**
 * Areas say each of their screens once, for all dashboards. A page gets only its own: `views.ts?for=nurse` is the file
 * without what others see, and without their icons.
 */
export const viewsOfDashboard: Plugin = {
  name: 'views-of-dashboard',
  transform(code, id) {
    const [, dashboard] = /views\.ts\?for=(\w+)$/.exec(id) ?? [];
    if (!dashboard) return undefined;
    const parts: [start: number, end: number, text: string][] = [];
    new Visitor({
      Property({ start, end, value }) {
        if (!isForOthers(value as ESTree.Expression, dashboard)) return;
        const comma = /^\s*,/.exec(code.slice(end))?.[0] ?? '';
        parts.push([start, end + comma.length, '']);
      },
      VariableDeclarator({ init }) {
        if (init && isForOthers(init, dashboard)) parts.push([init.start, init.end, 'undefined']);
      },
    }).visit(parseSync(id, code, { lang: 'js' }).program);
    for (const [start, end, text] of parts.reverse()) code = code.slice(0, start) + text + code.slice(end);
    return { code, map: null };
  },
};
