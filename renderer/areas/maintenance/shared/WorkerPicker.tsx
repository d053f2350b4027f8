/*
 * Shows a chip for each worker and keeps no choice of its own: a press hands the parent a new list
 * of ids, and the chip changes once the parent passes that list back as the value.
 */
import { Chip, Group, Input } from '@mantine/core';
import type { Worker } from '../services/maintenanceRecords';

interface WorkerPickerProps {
  label: string;
  workers: readonly Pick<Worker, '_id' | 'name'>[];
  /**
   * An id without a worker in the list has no chip, but stays in what onChange hands on.
   */
  value: readonly string[];
  onChange: (ids: string[]) => void;
}

/** Several of the workshop's people, each one press. */
export const WorkerPicker = ({ label, workers, value, onChange }: WorkerPickerProps) => (
  <Input.Wrapper label={label} labelElement="div">
    {workers.length === 0 && (
      <p className="mt-quiet">No Maintenance staff yet. Add them in Staff Management.</p>
    )}
    <Group gap={6} role="group" aria-label={label}>
      {workers.map(({ _id, name }) => (
        <Chip
          key={_id}
          size="sm"
          checked={value.includes(_id)}
          onChange={on => onChange(on ? [...value, _id] : value.filter(id => id !== _id))}
        >
          {name}
        </Chip>
      ))}
    </Group>
  </Input.Wrapper>
);
