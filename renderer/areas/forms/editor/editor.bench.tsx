/*
 * Measures how long one typed letter takes to appear in the settings of a question when the draft
 * is long. The editor is mounted once with its first question selected, each run then types a new
 * text into that question, and the page is cleared at the end. Both the mounting and the typing
 * are flushed synchronously, so the clock stops after React has drawn.
 */
import { useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import type { Measure } from '#tools/lib/measures';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import type { FormBuilderMeta } from '../services/formBuilding';
import type { FormField } from '../services/formDefinition';
import type { FormDraft } from '../services/formPlaces';
import { EditorFrame } from './EditorFrame';
import { useEditing } from './useFormEditing';

const FIELDS = 300;
/**
 * The order matters to the draft below: remainder 2 has to be the radio, which gets options, and
 * remainder 4 the calculated one, which gets a formula.
 */
const TYPES = ['text', 'number', 'radio', 'textarea', 'calculated'];

/**
 * Ten sections of 30 fields each. Field 6 is a number in section s6, since 6 % 5 = 1, and 6 % 7 =
 * 6 gives it a condition.
 */
const draft: FormDraft = {
  sections: Array.from({ length: 10 }, (_, n) => ({ key: `s${n}`, title: `Section ${n}` })),
  fields: Array.from(
    { length: FIELDS },
    (_, n): FormField => ({
      code: `question_${n}`,
      label: `Question ${n}`,
      type: TYPES[n % TYPES.length]!,
      section: `s${n % 10}`,
      order: n,
      ...(n % 5 === 2 && { options: [{ value: 'a', label: 'A' }] }),
      ...(n % 5 === 4 && { formula: 'question_1 * 2' }),
      ...(n % 7 === 6 && { conditional: { field: 'question_1', operator: 'gt', value: 3 } }),
    }),
  ),
  placements: [{ touchpoint: 'ipd.nursing' }],
};

const meta: FormBuilderMeta = {
  touchpoints: [],
  departments: [],
  roles: [],
  fieldTypes: TYPES.map(type => ({ type, allowed: true })),
  capabilities: { conditions: true, advancedConditions: true, prefill: false },
  prefillSources: [],
  standardBlocks: [],
  blockTemplates: {},
  samples: [],
  you: { publishNeedsApproval: false, isSuperAdmin: true, roles: [] },
  facility: {},
};

/**
 * One array for all renders, so that found never looks changed to the frame.
 */
const NONE: never[] = [];

function Editor() {
  const { state, change } = useEditing({ name: 'Long', description: '', category: 'general', draft });
  // A layout effect runs within the first flush, so the settings input is there before the first
  // run looks for it.
  useLayoutEffect(() => change(() => ({ selection: { kind: 'field', key: 'question_0' } })), [change]);
  return <EditorFrame state={state} change={change} meta={meta} found={NONE} head={null} />;
}

let place: HTMLElement;
let root: Root;
/**
 * Goes on counting across runs, so that no run types the text that already stands there.
 */
let typed = 0;

/** Outline and preview follow later: what counts is how soon the letter stands there. */
export const key: Measure = {
  name: `a key in a draft of ${FIELDS} fields`,
  limit: 16,
  runs: 21,
  before() {
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    flushSync(() =>
      root.render(
        <VeltoProvider>
          <Editor />
        </VeltoProvider>,
      ),
    );
  },
  run() {
    const input = place.querySelector<HTMLInputElement>('.fe-settings input')!;
    typed += 1;
    const text = `Question ${typed}`;
    const start = performance.now();
    // Calls the setter of the prototype, past the one that React puts on the input to track its
    // value. Otherwise React would take the event for no change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
    flushSync(() => input.dispatchEvent(new Event('input', { bubbles: true })));
    // Reading offsetHeight forces the layout, which puts its cost inside the measured time.
    if (place.querySelector<HTMLInputElement>('.fe-settings input')?.value !== text || !place.offsetHeight)
      throw new Error('The letter is not drawn.');
    return performance.now() - start;
  },
  after() {
    root.unmount();
    place.remove();
  },
};
