import { idOf } from '#core/kit/answers';
import { mayLeave } from '#ui/dialogs/unsaved';
import type { AroundViewsProps } from '#ui/shell/viewTable';
import { PatientFlagAlert } from './PatientFlagAlert';
import { usePatientFlagQueue } from './usePatientFlagQueue';

/** Shows a doctor, whatever they are doing, whom a nurse wants them to see. */
export function PatientFlags({ user, onNavigate, children }: AroundViewsProps) {
  const flags = usePatientFlagQueue(idOf(user));
  return (
    <>
      {children}
      <PatientFlagAlert
        key={flags.current?.id}
        flag={flags.current}
        index={flags.index}
        total={flags.total}
        busy={flags.busy}
        error={flags.error}
        onOpenPatient={async flag => {
          // Put off, not read: whoever opens the chart has not answered yet.
          flags.dismiss(flag);
          if (await mayLeave())
            onNavigate('patientDetails', {
              _id: flag.patientId,
              name: flag.patientName,
              mrn: flag.patientMrn,
            });
        }}
        onReviewed={flag => void flags.markReviewed(flag)}
        onLater={flags.dismiss}
      />
    </>
  );
}
