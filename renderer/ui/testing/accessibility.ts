import axe from 'axe-core';

/** What axe-core finds serious or worse on the page as it stands; a test expects none. */
export async function seriousFindings(): Promise<string[]> {
  // Colours count once nothing fades in any more; placeholders pulse for ever.
  const passing = document
    .getAnimations()
    .filter(each => each.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY);
  await Promise.all(passing.map(animation => animation.finished.catch(() => {})));
  // A notice whose time is up would fade away under the check.
  const still = document.createElement('style');
  still.textContent = '.toast { animation: none !important; }';
  document.head.append(still);
  const { violations } = await axe
    .run(document, { resultTypes: ['violations'] })
    .finally(() => still.remove());
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html.slice(0, 160)).join('\n')}`);
}
