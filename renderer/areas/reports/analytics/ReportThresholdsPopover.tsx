/*
 * Lets the user edit the report thresholds in a popover under a button. The fields work on a draft
 * in component state, which is filled from the store whenever the popover opens or closes through
 * `show`. Apply writes the draft to the store, whereas Reset all changes the store at once,
 * without waiting for Apply.
 */
import { Button, Group, Popover, Text } from '@mantine/core';
import { IconAdjustmentsHorizontal } from '@tabler/icons-react';
import { useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import {
  getReportThresholds,
  REPORT_THRESHOLD_FIELDS,
  REPORT_THRESHOLDS,
  type ReportThreshold,
  type ReportThresholds,
  resetReportThresholds,
  storeReportThresholds,
} from '../shared/reportThresholds';
import './analytics.css';

/** Where figures turn orange and red, as whoever works at this computer wants it. */
export function ReportThresholdsPopover() {
  const [opened, setOpened] = useState(false);
  // The function itself is passed, so React calls it for the first render only.
  const [values, setValues] = useState<ReportThresholds>(getReportThresholds);
  // What was typed and not applied does not come back.
  const show = (isOpen: boolean) => {
    // Runs on opening and on closing. Cancel, a click on the button and a close by the popover
    // itself therefore all drop the draft in the same way.
    setValues(getReportThresholds());
    setOpened(isOpen);
  };
  // A field that is emptied counts as 0.
  const change = (key: ReportThreshold, typed: number | '') => setValues({ ...values, [key]: typed || 0 });
  // Compares the draft with the defaults, so the dot on the button already follows the typing,
  // before Apply.
  const isChanged = REPORT_THRESHOLD_FIELDS.some(({ key }) => Number(values[key]) !== REPORT_THRESHOLDS[key]);
  return (
    <Popover opened={opened} onChange={show} position="bottom-end" trapFocus withRoles>
      <Popover.Target>
        <Button
          variant="default"
          leftSection={<IconAdjustmentsHorizontal size={16} />}
          title="Configure escalation/warn thresholds used across the reports"
          onClick={() => show(!opened)}
        >
          {isChanged ? 'Thresholds •' : 'Thresholds'}
        </Button>
      </Popover.Target>
      <Popover.Dropdown className="ra-thresholds" aria-label="Reports thresholds">
        <Group justify="space-between">
          <Text fw={600}>Reports thresholds</Text>
          <button
            type="button"
            className="ra-link"
            onClick={() => {
              // The store is reset right away, and Cancel does not bring the former thresholds
              // back.
              resetReportThresholds();
              // The popover stays open, so the draft has to be set to the defaults too. Otherwise
              // the fields would keep the old numbers and Apply would store them again.
              setValues(REPORT_THRESHOLDS);
            }}
          >
            Reset all
          </button>
        </Group>
        <ul>
          {REPORT_THRESHOLD_FIELDS.map(({ key, label, unit, min, max }) => (
            <li key={key}>
              <label htmlFor={`threshold-${key}`}>{label}</label>
              <NumberField
                id={`threshold-${key}`}
                size="xs"
                min={min}
                max={max}
                value={values[key]}
                onChange={typed => change(key, typed)}
              />
              <span>{unit}</span>
            </li>
          ))}
        </ul>
        <Group justify="flex-end" gap="xs">
          <Button variant="default" size="xs" onClick={() => show(false)}>
            Cancel
          </Button>
          <Button
            size="xs"
            onClick={() => {
              storeReportThresholds(values);
              // Closes without `show`, as there is no draft to drop. The next opening reads the
              // store anyway.
              setOpened(false);
            }}
          >
            Apply
          </Button>
        </Group>
      </Popover.Dropdown>
    </Popover>
  );
}
