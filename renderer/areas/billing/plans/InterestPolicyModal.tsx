/*
 * Shows and changes the facility's policy on interest for payment plans. The policy is loaded
 * first, and until it is there a plain dialog with a Close button stands in the form's place. Once
 * it is known, the form starts its draft from it and reads it again when it needs to compare with
 * changes made meanwhile. Loading and comparing share one conversion, so both sides have the same
 * shape.
 */
import { Button, Checkbox, Text } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { type InterestPolicy, paymentPlansService } from '../services/paymentPlansService';

interface PolicyDraft {
  enabled: boolean;
  rate: number | '';
}

/**
 * A rate of 0 becomes an empty field, so the user sees the placeholder and not a zero to delete.
 */
const policyDraftOf = ({ enabled, rate }: InterestPolicy): PolicyDraft => ({ enabled, rate: rate || '' });

/**
 * An empty rate counts as 0, which decides both cases: with interest on it is refused, with
 * interest off it passes. With interest on, 12 is accepted, while 0 and 101 are refused with
 * different messages.
 */
function checkPolicy({ enabled, rate }: PolicyDraft): Problems<PolicyDraft> {
  if (enabled && !(Number(rate) > 0)) return { rate: 'Enter a rate greater than 0, or turn interest off.' };
  return Number(rate) < 0 || Number(rate) > 100 ? { rate: 'Rate must be between 0 and 100.' } : {};
}

interface InterestPolicyModalProps {
  onClose: () => void;
  onSaved: () => void;
}

const TITLE = 'Payment Plan Interest';

/** Whether plans cost interest. It can only be changed once it is known: saving blindly would turn it off. */
export function InterestPolicyModal({ onClose, onSaved }: InterestPolicyModalProps) {
  const policy = useLoaded({ load: signal => paymentPlansService.getInterestPolicy(signal) });
  // The form is mounted with the policy in hand, because its draft takes its first values from it.
  // It also comes before a look at any error, so data once loaded keeps the form in place.
  if (policy.data) return <PolicyForm policy={policy.data} onClose={onClose} onSaved={onSaved} />;
  return (
    <Dialog
      title={TITLE}
      onClose={onClose}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Close
        </Button>
      )}
    >
      <Loaded
        from={policy}
        failed="The current policy could not be loaded, so it can't be changed now."
        skeleton={<Text size="sm">Loading current policy…</Text>}
      >
        {() => null}
      </Loaded>
    </Dialog>
  );
}

/**
 * Separate from the modal so that `useDraft` runs with a known policy: a hook may not stand behind
 * the early return above.
 */
function PolicyForm({ policy, onClose, onSaved }: InterestPolicyModalProps & { policy: InterestPolicy }) {
  const draft = useDraft<PolicyDraft, unknown>({
    first: policyDraftOf(policy),
    meanwhile: {
      // Goes through `policyDraftOf` like the first values. Without it, a stored rate of 0 would
      // differ from the empty field and look like somebody's change.
      read: async () => policyDraftOf(await paymentPlansService.getInterestPolicy()),
      parts: [
        {
          label: 'Interest',
          fields: ['enabled', 'rate'],
          // The switch and the rate are one part, as a rate says nothing without the switch: 12
          // with interest on reads "12 % a year", and with it off "No interest".
          text: ({ enabled, rate }) => (enabled ? `${rate} % a year` : 'No interest'),
        },
      ],
    },
    check: checkPolicy,
    // The draft may still hold a rate after interest has been turned off, so the rate is sent just
    // when interest is on.
    save: ({ enabled, rate }) =>
      paymentPlansService.saveInterestPolicy({ enabled, rate: enabled ? Number(rate) : undefined }),
    done: 'Interest policy saved',
    failed: 'Failed to save interest policy.',
    onDone: onSaved,
  });
  return (
    <FormDialog title={TITLE} draft={draft} submit="Save Policy" onClose={onClose}>
      <Text size="sm" mb="md">
        Decide whether installment plans carry financing interest. This is the facility's policy — it applies
        to every new plan and is shown to the patient before the plan is created. Leave it off for
        interest-free plans.
      </Text>
      <Checkbox label="Charge interest on payment plans" mb="md" {...draft.tick('enabled')} />
      <NumberField
        label="Annual interest rate (%)"
        description="Simple interest, prorated by the plan term (e.g. 12% p.a. over 6 months ≈ 6% of the balance)."
        placeholder="e.g. 12"
        disabled={!draft.values.enabled}
        mb="md"
        {...draft.field('rate')}
      />
    </FormDialog>
  );
}
