/*
 * Shows a warning box while the prescriptions state carries a `gate` for the current draft, and
 * nothing otherwise. With `gate.noPharmacy` a reason may be given; without it, a gate of kind
 * 'approval' demands one, and another kind only informs. What is typed goes through `change` into
 * `draft.approvalReason`, so the box keeps no state of its own.
 */
import { Alert, TextInput } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { getFacilityName } from '#core/session/sessionStore';
import type { Prescriptions } from './usePrescriptions';

/** Says that a medicine may not simply be given here, and asks for what its approval needs. */
export function FormularyNotice({ of }: { of: Prescriptions }) {
  const { gate, draft, change, problems } = of;
  if (!gate) return null;
  // A draft without `rxFormulary` counts as not restricted, so its gate is worded as that of a
  // medicine off the formulary.
  const isRestricted = draft.rxFormulary?.formularyStatus === 'restricted';
  // One input serves three labels. It is called as a function: a component declared in here would
  // be a new type at each render, and the input would lose its focus while somebody types.
  const reason = (label: string) => (
    <TextInput
      mt="xs"
      label={label}
      value={draft.approvalReason}
      onChange={event => change({ approvalReason: event.currentTarget.value })}
      error={problems.approvalReason}
    />
  );
  return (
    <Alert color="warning" icon={<IconLock />} p="sm">
      {gate.noPharmacy ? (
        <>
          This medication is {isRestricted ? 'restricted' : 'not on the formulary'} by{' '}
          {getFacilityName() || 'this facility'}. {gate.rule}
          {reason('Reason (optional): saved with the prescription')}
        </>
      ) : (
        <>
          {isRestricted ? (
            <>
              <strong>Restricted medicine.</strong> {gate.rule}
            </>
          ) : (
            <>
              <strong>Not on the facility formulary.</strong> The pharmacy reviews this request before
              dispensing.
            </>
          )}
          {gate.kind === 'approval' && (
            <>
              {' '}
              Needs approval{gate.approver && ` from ${gate.approver}`} — the prescription is held at the
              pharmacy until it is approved.
              {reason(
                isRestricted
                  ? 'Clinical justification (required)'
                  : 'Reason this medicine is needed (required)',
              )}
            </>
          )}
        </>
      )}
    </Alert>
  );
}
