/*
 * Shows what one department can choose from as two groups of chips, with a small form for tests of
 * its own. The choices belong to the parent: each change is reported as a whole new list, and the
 * card shows it once the parent passes it back. Only the half-typed name and price are held here,
 * and they are cleared after an add.
 */
import { Button, Chip, CloseButton, TextInput } from '@mantine/core';
import { useState } from 'react';
import { getCurrencySymbol } from '#core/display/money';
import { asNumber } from '#core/kit/answers';
import { NumberField } from '#ui/inputs/NumberField';
import type { CustomTest } from './labMenu';

interface DepartmentMenuProps {
  name: string;
  /** Of the prices. */
  currency: string;
  equipment: readonly string[];
  tests: readonly string[];
  chosenEquipment: string[];
  chosenTests: string[];
  addedTests: readonly CustomTest[];
  onEquipment: (names: string[]) => void;
  onTests: (names: string[]) => void;
  /**
   * Gets the full list after an add or a removal, not just the test that changed.
   */
  onAddedTests: (tests: CustomTest[]) => void;
}

/** One department's card: its equipment, its tests, and tests that nobody else offers. */
export function DepartmentMenu(props: DepartmentMenuProps) {
  const { name, currency, addedTests, onAddedTests } = props;
  const [testName, setTestName] = useState('');
  // The field may hand back text as well as a number, hence both types; the conversion waits until
  // `add`.
  const [price, setPrice] = useState<number | string>('');
  // Trimmed once for the button, the check in `add` and the stored name, so they agree that a name
  // of spaces is empty.
  const typed = testName.trim();

  const add = () => {
    // Needed beside the disabled button, because Enter in the name field calls this directly.
    if (!typed) return;
    // A test with the same name is replaced and moves to the end: with Glucose at 10 and Urea at
    // 5, adding Glucose at 12 gives Urea 5, Glucose 12. The comparison is exact, so 'glucose'
    // would be a second test. Names stay unique this way, which the list below needs for its React
    // keys.
    const others = addedTests.filter(test => test.name !== typed);
    onAddedTests([...others, { name: typed, price: asNumber(price) }]);
    setTestName('');
    setPrice('');
  };

  return (
    <section className="lab-department" aria-label={name}>
      <h2>{name}</h2>
      <Choice
        title="Select Equipment"
        none="No equipment available"
        names={props.equipment}
        chosen={props.chosenEquipment}
        onChange={props.onEquipment}
      />
      <Choice
        title="Select Tests"
        none="No tests available"
        names={props.tests}
        chosen={props.chosenTests}
        onChange={props.onTests}
      />
      <h3>Add Custom Test</h3>
      {addedTests.length > 0 && (
        <ul className="lab-added">
          {addedTests.map(test => (
            <li key={test.name}>
              {test.name}
              {test.price !== undefined && ` (${getCurrencySymbol(currency)}${test.price})`}
              <CloseButton
                size="xs"
                aria-label={`Remove ${test.name}`}
                icon={<span aria-hidden="true">×</span>}
                onClick={() => onAddedTests(addedTests.filter(each => each !== test))}
              />
            </li>
          ))}
        </ul>
      )}
      <div className="lab-add">
        <TextInput
          aria-label="Test Name"
          placeholder="Test Name"
          value={testName}
          onChange={event => setTestName(event.currentTarget.value)}
          onKeyDown={event => {
            if (event.key !== 'Enter') return;
            // Stops the browser's own use of Enter, such as submitting a form around the field.
            event.preventDefault();
            add();
          }}
        />
        <NumberField
          aria-label="Price"
          placeholder="Price"
          min={0}
          decimals={2}
          value={price}
          onChange={setPrice}
        />
        <Button variant="default" disabled={!typed} onClick={add}>
          + Add
        </Button>
      </div>
    </section>
  );
}

interface ChoiceProps {
  title: string;
  none: string;
  names: readonly string[];
  chosen: string[];
  onChange: (names: string[]) => void;
}

/**
 * Draws one heading with its chips, or the `none` text when there are no names. The group reports
 * the whole new array at each toggle, so unticking one of three reports the other two. Names serve
 * as both key and value and must be unique within the list.
 */
function Choice({ title, none, names, chosen, onChange }: ChoiceProps) {
  return (
    <>
      <h3>{title}</h3>
      {names.length === 0 && <p className="lab-none">{none}</p>}
      <Chip.Group multiple value={chosen} onChange={onChange}>
        <div className="lab-chips">
          {names.map(name => (
            <Chip key={name} value={name} size="xs" radius="sm">
              {name}
            </Chip>
          ))}
        </div>
      </Chip.Group>
    </>
  );
}
