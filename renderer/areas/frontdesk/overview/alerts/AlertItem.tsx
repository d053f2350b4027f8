/*
 * Draws one patient alert as a button that hands the whole alert back through onOpen, with its
 * wording taken from describeAlert.
 */
import { UnstyledButton } from '@mantine/core';
import { CutText } from '#ui/page/CutText';
import { alertLevel, describeAlert, type PatientAlert } from './patientAlerts';

interface AlertItemProps {
  alert: PatientAlert;
  /**
   * False is turned into undefined below, so the data-critical attribute is then absent instead of
   * reading "false".
   */
  critical: boolean;
  onOpen: (alert: PatientAlert) => void;
}

export function AlertItem({ alert, critical, onOpen }: AlertItemProps) {
  const { name, facts, reason } = describeAlert(alert);
  return (
    <UnstyledButton className="ov-item" data-critical={critical || undefined} onClick={() => onOpen(alert)}>
      <span className="ov-item-head">
        <b>{name}</b>
        <alertLevel.Badge of={alert._alertLevel} />
      </span>
      <CutText className="ov-second">{facts}</CutText>
      {reason && <span className="ov-second">{reason}</span>}
    </UnstyledButton>
  );
}
