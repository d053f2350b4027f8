/*
 * Measures how long a form of 300 fields takes to open and to answer one key. `open` and `close`
 * draw and remove the form for both measures: the first times the opening itself, the second has
 * it done beforehand and times a single input event. `flushSync` and the read of `offsetHeight`
 * pull rendering and layout into the measured time.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import type { Measure } from '#tools/lib/measures';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { defineForm, type FormField } from '../services/formDefinition';
import { CustomFormRenderer } from './CustomFormRenderer';

const FIELDS = 300;
const TYPES = [
  'text',
  'number',
  'select',
  'radio',
  'text',
  'number',
  'multiselect',
  'textarea',
  'date',
  'calculated',
];
const options = ['None', 'Some', 'Much', 'A great deal'].map((label, weight) => ({
  value: label,
  label,
  weight,
}));

/**
 * A formula counts where the type is `calculated`: q9 reads q1 and q5, and with 7 in both gives 7
 * * 2 + 7 = 21. q4 is asked while q1 is below 1000.
 */
const fields: FormField[] = Array.from({ length: FIELDS }, (_, n) => ({
  code: `q${n}`,
  label: `Question ${n}`,
  type: TYPES[n % TYPES.length]!,
  options,
  formula: `q${n - 8} * 2 + q${n - 4}`,
  // Every fifth is asked because of an answer before it.
  ...(n % 5 === 4 && { conditional: { field: `q${n - 3}`, operator: 'lt', value: 1000 } }),
}));

const form = defineForm({
  formCode: 'LONG',
  formName: 'A long form',
  sections: Array.from({ length: FIELDS / 20 }, (_, section) => ({
    key: `s${section}`,
    title: `Section ${section}`,
    fields: fields.slice(section * 20, section * 20 + 20),
  })),
});
const answers = Object.fromEntries(
  fields.filter(({ type }) => type === 'number').map(({ code }) => [code, 7]),
);

let place: HTMLElement;
let root: Root;

function open(): void {
  place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  flushSync(() =>
    root.render(
      <VeltoProvider>
        <CustomFormRenderer definition={form} initialValues={answers} onSubmit={async () => {}} />
      </VeltoProvider>,
    ),
  );
  // Asking for a size makes the browser lay everything out.
  if (place.offsetHeight < 1000) throw new Error('The form is not drawn.');
}
function close(): void {
  root.unmount();
  place.remove();
}

export const opens: Measure = {
  name: `a form of ${FIELDS} fields opens`,
  limit: 200,
  // Closing comes after the time is taken, so it adds nothing to it.
  run() {
    const start = performance.now();
    open();
    const taken = performance.now() - start;
    close();
    return taken;
  },
};

/**
 * Grows over the runs, so each enters a number that the box does not hold yet; React ignores an
 * input event without a change.
 */
let typed = 7;
export const answersKey: Measure = {
  name: `a key in a form of ${FIELDS} fields`,
  limit: 16,
  runs: 21,
  before: open,
  run() {
    const input = place.querySelector<HTMLInputElement>('#cf-q1')!;
    typed += 1;
    const start = performance.now();
    // The prototype's setter goes past React's own tracking of the value, without which the event
    // would pass unnoticed.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, `${typed}`);
    flushSync(() => input.dispatchEvent(new Event('input', { bubbles: true })));
    if (place.offsetHeight < 1000) throw new Error('The form is not drawn.');
    return performance.now() - start;
  },
  after: close,
};
