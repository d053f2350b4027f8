/*
 * Measures how long the codes panel takes from a pasted search to the drawn result, among 15,000
 * codes and more. The world, the page element and the root are shared: before fills them once,
 * each run searches in the same mounted panel, and after takes them down.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { type CodeSetRecord, codeSetsService } from '../services/codeSetsService';
import { CodesPart } from './CodesPart';
import { codeSetCapabilities } from './codeSetRules';

const CODES = 15_000;
let world: TestWorld;
let place: HTMLElement;
let root: Root;
let searched = 0;

async function until(isSo: () => boolean): Promise<void> {
  // Looks again at each frame and has no time limit of its own.
  while (!isSo()) await new Promise(requestAnimationFrame);
}

const Part = ({ set }: { set: CodeSetRecord }) => (
  <CodesPart set={set} can={codeSetCapabilities(set, true)} reload={{ reload: async () => {} }} />
);

export const search: Measure = {
  name: 'a pasted code among 15,000, searched and drawn',
  limit: 100,
  async before() {
    ({ world } = await startWork('library'));
    // A draft, so that the panel is drawn with its import and activation rights.
    const set = (await codeSetsService.listSets()).find(({ status }) => status === 'draft')!;
    await world.put(
      'ehr',
      'code-set-entries',
      Array.from({ length: CODES }, (_, at) => ({
        _id: `c${at}`,
        codeSetId: set._id,
        code: `X${at}`,
        display: `Diagnosis number ${at}`,
      })),
    );
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    root.render(
      <VeltoProvider>
        <Part set={set} />
      </VeltoProvider>,
    );
    // Waits until the list is drawn with its total, so that the first load isn't measured.
    await until(() => /of 15,\d\d\d/.test(place.textContent ?? ''));
  },
  async run() {
    // Whoever types on is waited for; a pasted code follows a pause.
    await new Promise(done => setTimeout(done, 300));
    // Each run looks for another number, or the row left by the run before would end the wait at
    // once. Codes end at 14,999, which leaves room for 1,000 runs.
    const number = 14_000 + searched++;
    const field = place.querySelector<HTMLInputElement>('input[placeholder="Code or description"]')!;
    // React keeps track of values set on the element itself and would ignore the event; the
    // prototype's setter gets round that tracking.
    const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
    write.call(field, `number ${number}`);
    const start = performance.now();
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await until(() => place.querySelectorAll('tbody tr').length === 1);
    // A single row isn't enough: it may still be the row of the last search.
    await until(() => place.querySelector('tbody')?.textContent?.includes(`X${number}`) ?? false);
    return performance.now() - start;
  },
  async after() {
    root.unmount();
    place.remove();
    await world.close();
  },
};
