import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { type Measure, median } from '#tools/lib/measures';
import { patientColumns } from '../examples/ListScreen.example';
import { type SamplePatient, samplePatients } from '../examples/samplePatients';
import { painted } from '../testing/painted';
import { VeltoProvider } from '../theme/VeltoProvider';
import { DataTable } from './DataTable';

const patients = samplePatients(10_000);
const nothing = () => {};
const frame = () => new Promise<number>(requestAnimationFrame);

/** Shows the table for as long as `use` runs. */
async function withTable<Result>(use: (scroller: HTMLElement) => Promise<Result>): Promise<Result> {
  const place = document.createElement('div');
  document.body.append(place);
  const root = createRoot(place);
  try {
    flushSync(() =>
      root.render(
        <VeltoProvider>
          <DataTable<SamplePatient>
            label="Patients"
            rows={patients}
            columns={patientColumns}
            people
            onOpen={nothing}
            actions={() => [{ label: 'Print', onClick: nothing }]}
          />
        </VeltoProvider>,
      ),
    );
    const scroller = place.querySelector<HTMLElement>('.ui-table-scroll');
    if (!scroller) throw new Error('There is no table.');
    while (!scroller.querySelector('tbody tr[data-index]')) await frame();
    return await use(scroller);
  } finally {
    root.unmount();
    place.remove();
  }
}

export const shows: Measure = {
  name: 'a table of 10,000 rows shows',
  limit: 150,
  run: async () => {
    const start = performance.now();
    return withTable(async () => {
      await painted();
      return performance.now() - start;
    });
  },
};

/** Scrolls through the table, first as a wheel does, then as someone who drags the bar. */
async function framesOfScrolling(scroller: HTMLElement): Promise<number[]> {
  scroller.scrollTop = 0;
  await frame();
  const frames: number[] = [];
  let before = await frame();
  for (let step = 1; step <= 60; step++) {
    scroller.scrollTop += step < 40 ? 240 : 20_000;
    const now = await frame();
    frames.push(now - before);
    before = now;
  }
  if (!scroller.querySelector('tbody tr[data-index]')) throw new Error('Scrolling left the table empty.');
  return frames;
}

export const scrolls: Measure = {
  name: 'the longest frame while it scrolls',
  limit: 50,
  runs: 3,
  run: () =>
    withTable(async scroller => {
      const passes: number[][] = [];
      for (let pass = 0; pass < 3; pass++) passes.push(await framesOfScrolling(scroller));
      // The table is slow at a step when it always is; once alone, the machine was busy with something else.
      return Math.max(...passes[0]!.map((_, step) => median(passes.map(frames => frames[step]!))));
    }),
};
