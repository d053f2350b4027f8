import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { warningInWords } from '#core/clinical/patientWarnings';
import type { PrescribingWarning } from '../services/medicationOrdersService';

/** What speaks against a medicine, under its line; the same wherever somebody reads it. */
export const MedicineConcerns = ({ of: concerns }: { of: readonly PrescribingWarning[] }) =>
  concerns.map(({ kind, severity, message, advice }) => (
    <Alert
      key={`${kind} ${message}`}
      role="alert"
      color={severity === 'critical' ? 'critical' : 'warning'}
      icon={<IconAlertTriangle size={18} />}
      p="xs"
      mt={6}
    >
      <strong>{warningInWords(message ?? '')}</strong> {advice}
    </Alert>
  ));
