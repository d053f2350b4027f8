/*
 * Draws one fieldset for each next of kin and keeps no state of its own. Edits, removals and
 * additions all hand a whole new list to `onChange`, so what is typed shows once the parent passes
 * it back as `rows`.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { IconPlus, IconTrash } from '@tabler/icons-react';
import type { NextOfKin } from '../../services/death';
import { KIN_RELATIONS } from '../../vocabulary';
import { NOBODY } from './deathForm';

interface NextOfKinRowsProps {
  /**
   * The order counts: `patientChangesOf` takes the first row as the patient's emergency contact,
   * so removing row 0 moves the next person there.
   */
  rows: readonly NextOfKin[];
  onChange: (rows: NextOfKin[]) => void;
}

/** Who has to hear of a death, and takes the body; there is always a row to fill in. */
export function NextOfKinRows({ rows, onChange }: NextOfKinRowsProps) {
  // Copies the row at `index` and passes the others on untouched, so the parent's list is never
  // altered in place.
  const change = (index: number, changes: Partial<NextOfKin>) =>
    onChange(rows.map((row, at) => (at === index ? { ...row, ...changes } : row)));
  const remove = (index: number) => {
    // Compared by place and not by content, since several blank rows can be the very same `NOBODY`
    // object.
    const left = rows.filter((_, at) => at !== index);
    // An empty list would leave no fields to type in, so a blank row takes its place.
    onChange(left.length > 0 ? left : [NOBODY]);
  };
  return (
    <div className="de-kin">
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has no name of its own
        <fieldset key={index} aria-label={`Next of kin ${index + 1}`}>
          <TextInput
            label="Full Name"
            placeholder="Enter full name"
            value={row.name}
            onChange={event => change(index, { name: event.currentTarget.value })}
          />
          <Select
            label="Relation"
            placeholder="Select Relation"
            clearable
            data={KIN_RELATIONS.options}
            value={row.relation || null}
            onChange={relation => change(index, { relation: relation ?? '' })}
          />
          <TextInput
            label="Phone Number"
            type="tel"
            placeholder="Enter phone number"
            value={row.phone}
            onChange={event => change(index, { phone: event.currentTarget.value })}
          />
          {rows.length > 1 && (
            <Button
              variant="subtle"
              color="gray"
              leftSection={<IconTrash size={15} />}
              onClick={() => remove(index)}
            >
              Remove
            </Button>
          )}
        </fieldset>
      ))}
      <Button
        variant="subtle"
        size="compact-sm"
        leftSection={<IconPlus size={14} />}
        onClick={() => onChange([...rows, NOBODY])}
      >
        Add next of kin
      </Button>
    </div>
  );
}
