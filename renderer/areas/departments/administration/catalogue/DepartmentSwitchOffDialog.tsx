import { Alert } from '@mantine/core';
import { asText, type Fields, isRecord, recordOf } from '#core/kit/answers';
import { ChangePreview } from '#ui/dialogs/ChangePreview';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Questions } from '#ui/dialogs/questions';
import { departmentsService } from '../../services/departmentsService';
import { impactOf } from './catalogueRules';
import { withPolicyReason } from './policyReason';

interface DepartmentSwitchOffDialogProps {
  target: { departmentId: string; name: string };
  onClose: () => void;
  /** With what the server has made of it, which may differ from what was foreseen. */
  onDone: (catalogue: unknown, impact: { staysReadOnly: boolean }) => void;
}

const REASON = {
  reason: {
    kind: 'reason',
    min: 3,
    max: 500,
    missing: 'Please give a reason (at least 3 characters).',
    placeholder: 'Why is this department being switched off?',
  },
} as const satisfies Questions;

const countOf = (count: number | undefined, what: string) => (
  <li>
    {count ?? '—'} {what}
  </li>
);

/** Says who depends on a department before it is switched off. */
export function DepartmentSwitchOffDialog({ target, onClose, onDone }: DepartmentSwitchOffDialogProps) {
  const { departmentId, name } = target;
  return (
    <Dialog title={`Switch off ${name}?`} onClose={onClose}>
      <ChangePreview
        of={departmentId}
        auto
        check={async id => impactOf(await withPolicyReason(departmentsService.previewDisable(id)))}
        ask={REASON}
        submit={({ staysReadOnly }) => (staysReadOnly ? 'Make read-only' : 'Switch off')}
        apply={async (id, { reason }) =>
          withPolicyReason(departmentsService.disable(id, asText(reason).trim()))
        }
        done={false}
        onDone={answer => {
          const told: Fields = recordOf(answer) ?? {};
          onDone(told.catalogue, impactOf(isRecord(told.impact) ? told.impact : {}));
        }}
      >
        {({ staff, futureAppointments, openAdmissions, wards, waiting, staysReadOnly }) => (
          <>
            <ul className="da-impact">
              {countOf(staff, 'staff assigned')}
              {countOf(futureAppointments, 'upcoming appointments')}
              {countOf(openAdmissions, 'patients admitted')}
              {countOf(wards, 'linked wards')}
              {waiting.map(text => (
                <li key={text}>{text}</li>
              ))}
            </ul>
            <Alert color={staysReadOnly ? 'yellow' : 'gray'}>
              {staysReadOnly
                ? 'Patients still depend on this department, so it becomes read-only: their records and bookings stay visible, but no new patients can be booked or admitted to it.'
                : 'It will be switched off and hidden from booking, admission and referral lists. Its records are kept, and it can be switched on again.'}
            </Alert>
          </>
        )}
      </ChangePreview>
    </Dialog>
  );
}
