import { Alert } from '@mantine/core';
import { IconBellOff } from '@tabler/icons-react';
import { useState } from 'react';
import type { PatientFlag } from '#areas/nursing/services/patientFlags';
import { idOf } from '#core/kit/answers';
import { useJustChanged } from '#ui/data/useJustChanged';
import { mayLeave } from '#ui/dialogs/unsaved';
import type { AboveViewsProps } from '#ui/shell/areaViews';
import { PatientFlagAlert } from './PatientFlagAlert';
import { usePatientFlagQueue } from './usePatientFlagQueue';

/** Shows a doctor, whatever they are doing, whom a nurse wants them to see. */
export function PatientFlags({ user, onNavigate }: AboveViewsProps) {
  const flags = usePatientFlagQueue(idOf(user));
  const justCame = useJustChanged(flags.current?.id ?? '');
  const [isLeaving, setLeaving] = useState(false);

  const openChart = async (flag: PatientFlag) => {
    // The question about unsaved work would stand under the alert.
    setLeaving(true);
    onNavigate('patientDetails', { _id: flag.patientId, name: flag.patientName, mrn: flag.patientMrn });
    // Put off, not read: whoever opens the chart has not answered yet.
    if (await mayLeave()) flags.dismiss(flag);
    setLeaving(false);
  };
  if (!flags.current && flags.isDeaf)
    return (
      <Alert role="alert" color="critical" mb="md" p="xs" icon={<IconBellOff size={18} />}>
        Patients whom nurses flag for you do not arrive here: the server can’t be reached. Stay near a
        telephone.
      </Alert>
    );
  return (
    <PatientFlagAlert
      key={flags.current?.id}
      flag={isLeaving ? undefined : flags.current}
      index={flags.index}
      total={flags.total}
      busy={flags.busy}
      justCame={justCame}
      error={flags.error}
      onOpenPatient={flag => void openChart(flag)}
      onReviewed={flag => void flags.markReviewed(flag)}
      onLater={flags.dismiss}
    />
  );
}
