import { Alert, Button, Group, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { formatDay } from '#core/kit/dates';
import { useInSight } from '#ui/data/useInSight';
import type { PsychPatient } from './psychRecords';

interface UnassessedRiskProps {
  of: PsychPatient;
  /** Missing where it is being done, or may not be. */
  onAssess?: () => void;
}

/** Whoever has just saved an examination is far below, and has to see it before the patient leaves. */
export function UnassessedRisk({ of, onAssess }: UnassessedRiskProps) {
  const { needsRiskAssessment, notedElsewhere } = of;
  const unassessed = needsRiskAssessment ?? notedElsewhere;
  const place = useInSight<HTMLDivElement>(unassessed?.since);
  if (!unassessed) return null;
  const found = needsRiskAssessment
    ? 'PHQ-9 question 9 (thoughts of self-harm) was positive'
    : 'Thoughts of suicide or self-harm were noted';
  return (
    <Alert
      ref={place}
      className="ui-in-sight"
      color="red"
      role="alert"
      icon={<IconAlertTriangle size={18} />}
    >
      <Group justify="space-between" gap="sm">
        <Text size="sm" flex={1}>
          {found} on {formatDay(unassessed.since)} and no risk assessment has been recorded since. Assess
          suicide risk now.
        </Text>
        {onAssess && (
          <Button color="red" size="xs" onClick={onAssess}>
            Assess risk
          </Button>
        )}
      </Group>
    </Alert>
  );
}
