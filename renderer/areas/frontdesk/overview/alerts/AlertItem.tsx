import { UnstyledButton } from '@mantine/core';
import { CutText } from '#ui/page/CutText';
import { alertLevel, describeAlert, type PatientAlert } from './patientAlerts';

interface AlertItemProps {
  alert: PatientAlert;
  onOpen: (alert: PatientAlert) => void;
}

export function AlertItem({ alert, onOpen }: AlertItemProps) {
  const { name, facts, reason } = describeAlert(alert);
  return (
    <UnstyledButton className="ov-item" data-level={alert._alertLevel} onClick={() => onOpen(alert)}>
      <span className="ov-item-head">
        <b>{name}</b>
        <alertLevel.Badge of={alert._alertLevel} />
      </span>
      <CutText className="ov-second">{facts}</CutText>
      {reason && <span className="ov-second">{reason}</span>}
    </UnstyledButton>
  );
}
