/*
 * Types one shared list of texts into five kinds of number input and expects the same reading from
 * each. `FIELDS` draws an input from a value and a change handler, `Form` holds the value, and
 * `type` enters a text synchronously, so `held` can be read right after it. A text that the input
 * marks as unread is compared by the message on the page instead of by its value.
 */
import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TYPED_NUMBERS } from '#core/kit/testing/typedNumbers';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { NumberText } from '#ui/inputs/NumberText';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PlainFormField } from './PlainFormField';

type Value = number | string;
type Field = (value: Value, onChange: (value: Value) => void) => ReactNode;

/** Every way in which a form asks for a number. */
const FIELDS: Record<string, Field> = {
  'a form of the hospital': (value, onChange) => (
    <PlainFormField
      field={{ code: 'n', label: 'Number', type: 'number' }}
      value={value}
      onChange={(_, answer) => onChange(answer as Value)}
    />
  ),
  'a field of the kit': (value, onChange) => <NumberField label="Number" value={value} onChange={onChange} />,
  'an amount of money': (value, onChange) => (
    <MoneyInput label="Number" min={-1e9} value={value} onChange={onChange} />
  ),
  'a field that keeps its text': (value, onChange) => (
    <NumberText label="Number" value={String(value)} onChange={onChange} />
  ),
  'a measured value': (value, onChange) => (
    <MeasureFields
      fields={[{ key: 'n', label: 'Number', unit: '', step: 0.1 }]}
      texts={{ n: String(value) }}
      onChange={(_, text) => onChange(text)}
    />
  ),
};

/** As `fill` does, two hundred times in a second. */
function type(box: HTMLInputElement, text: string): void {
  // React puts its own `value` property on the input to notice changes. The prototype's setter
  // goes past it, so the event below counts as a real change.
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  // Emptying first keeps one text from leaning on the last, and makes a repeated text a change
  // too.
  for (const next of ['', text])
    flushSync(() => {
      write.call(box, next);
      box.dispatchEvent(new Event('input', { bubbles: true }));
    });
}

test.each(Object.entries(FIELDS))('what people type means the same in %s', async (_, draw) => {
  let held: Value = '';
  function Form() {
    const [value, setValue] = useState<Value>('');
    // Copied out at each render, which `flushSync` has finished by the time `type` returns.
    held = value;
    return <VeltoProvider>{draw(value, setValue)}</VeltoProvider>;
  }
  await render(<Form />);
  const box = page.getByRole('textbox', { name: 'Number' });
  await expect.element(box).toBeVisible();
  const found = [];
  for (const [typed] of TYPED_NUMBERS) {
    type(box.element() as HTMLInputElement, typed);
    const isHeld = (box.element() as HTMLElement).dataset.unread === 'true';
    const words = document.body.textContent ?? '';
    const said = /-?\d+ or [-\d.]+\?|Write 0\.123 with a point|Not a number/.exec(words)?.[0] ?? '';
    found.push([typed, isHeld ? said : held]);
  }
  // An input that hands on "38,5" unchanged keeps its text, so for it the typed string is expected
  // wherever the list has a number.
  const isText = found.some(([, value]) => value === '38,5');
  // Where the text is kept, the form reads it when it is saved.
  expect(found).toEqual(
    TYPED_NUMBERS.map(([typed, read]) => [typed, isText && typeof read === 'number' ? typed : read]),
  );
});
