/*
 * Shows a warning line with a retry button when a level failed, and nothing otherwise; the retry
 * reloads the whole answer, not just the failed level.
 */
import { Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { capital } from '#core/kit/words';
import type { LoadedState } from '#ui/data/useLoaded';
import type { AlertLevel, PatientAlerts } from './patientAlerts';

interface MissingLevelsProps {
  levels: readonly AlertLevel[];
  from: LoadedState<PatientAlerts>;
}

/** Says which patients the list lacks because their half of the answer failed. */
export function MissingLevels({ levels, from }: MissingLevelsProps) {
  if (levels.length === 0) return null;
  // One name is enough: when both levels fail, readLevels throws, so no answer lists more than one
  // as failed.
  const [level = ''] = levels;
  return (
    <div className="ov-missing" role="alert">
      <IconAlertTriangle size={16} />
      <span>{capital(level)} patients could not be loaded.</span>
      <Button variant="subtle" size="compact-xs" color="red" onClick={from.reload} loading={from.refreshing}>
        Try again
      </Button>
    </div>
  );
}
