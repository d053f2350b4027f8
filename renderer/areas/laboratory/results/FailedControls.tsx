/*
 * Finds the failed quality controls behind a set of results and warns of them before anything is
 * saved. `useFailedControls` loads the runs; its answer feeds both `missingInstrument`, whose text
 * can stop a save, and the `FailedControls` alert. That answer has three states: undefined if the
 * check failed, an empty list if nothing was found or is loaded yet, and otherwise the runs.
 */
import { Alert } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type QcRun, qualityControlService } from '../services/qualityControlService';
import type { TestFindings } from '../services/testFindings';
import type { Instrument } from './instruments';

/** The failed controls that concern these results, on whichever instrument; undefined where nobody could tell. */
export function useFailedControls(results: readonly TestFindings[] = []): readonly QcRun[] | undefined {
  const tests = results.map(({ testId, fields }) => ({
    testId,
    values: fields.flatMap(({ name, label }) => [name, label]),
  }));
  const { data, error } = useLoaded({
    choice: tests.map(({ testId }) => testId),
    when: tests.length > 0,
    load: signal => qualityControlService.getBlockingRuns(tests, signal),
    changes: ['lab-quality-control', 'lab-qc-measurements'],
  });
  // Data win over an error where both are there. While loading the list is empty, so no warning
  // flashes up.
  return data ?? (error ? undefined : []);
}

/**
 * The Set names a test once: two runs of Glucose and one of Sodium give "Glucose and Sodium".
 */
const testsOf = (controls: readonly QcRun[]) =>
  [...new Set(controls.map(({ testName }) => asText(testName)))].join(' and ');

/** A value of unknown origin may come from the instrument that measures wrongly. */
export const missingInstrument = (controls: readonly QcRun[] = [], equipmentId: string): string =>
  controls.length > 0 && !equipmentId
    ? `Choose the instrument: the control of ${testsOf(controls)} has failed on one of them.`
    : '';

interface FailedControlsProps {
  controls: readonly QcRun[] | undefined;
  equipmentId: string;
  instruments: readonly Instrument[];
}

/** Says before anything is saved that an instrument can't be trusted. */
export function FailedControls({ controls, equipmentId, instruments }: FailedControlsProps) {
  const placeOf = (id?: string) => instruments.find(({ value }) => value === id)?.departmentId;
  // Of a mixed request the chosen instrument has measured only what its own department does.
  const isElsewhere = ({ equipmentId: other }: QcRun) => {
    const [here, there] = [placeOf(equipmentId), placeOf(other)];
    // Both departments must be known and differ; an instrument without a known one is not taken to
    // be elsewhere.
    return Boolean(here && there && here !== there);
  };
  if (!controls)
    return (
      <Alert role="status" color="warning" mt="sm">
        Whether a control has failed could not be checked. Look at the quality control before you trust these
        results.
      </Alert>
    );
  // With no instrument chosen, each failed control counts. With one chosen, its own runs stay and
  // so do those of other departments, while a run on a second instrument of the same department
  // drops out.
  const own = controls.filter(run => !equipmentId || run.equipmentId === equipmentId || isElsewhere(run));
  if (own.length === 0) return null;
  const where = instruments
    .filter(({ value }) => own.some(run => run.equipmentId === value))
    .map(({ label }) => label);
  return (
    <Alert role="alert" color="warning" mt="sm">
      The control of {testsOf(own)} has failed on {where.join(' and ') || 'one instrument'}.{' '}
      {equipmentId
        ? 'Results measured there are saved, but not released: once a control is good they are measured again, unless a supervisor overrides the failed one.'
        : 'Choose the instrument that measured these results.'}
    </Alert>
  );
}
