/*
 * Applies one set of changes to several chosen medicines at once: formulary rule, AWaRe group and
 * high-alert mark. Each choice starts at "keep", and a choice left there adds no field to the
 * request, so the medicines may go on differing in it. The draft holds the form, refuses to save
 * while nothing is chosen, and reports how many medicines were updated.
 */
import { Select, SimpleGrid, TextInput } from '@mantine/core';
import type { Fields } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { pharmacyService } from '../services/pharmacyService';
import { RULE_EXAMPLES, ruleFieldsOf } from './FormularyRuleModal';
import { endsWith, type ListChange } from './listChange';
import {
  AWARE_GROUPS,
  FORMULARY_HINTS,
  FORMULARY_STATUSES,
  type FormularyStatus,
  medicineCount,
} from './medicineList';

/**
 * A value of its own is needed because the empty string is already a real choice in the AWaRe
 * list, where it clears the group.
 */
const KEEP = { value: 'keep', label: 'Keep as it is' };

const FIRST = {
  status: 'keep',
  restrictionRule: '',
  approver: '',
  reason: '',
  aware: 'keep',
  highAlert: 'keep',
};
/**
 * Taken from the starting values, so the choices are plain strings here; that is why the status is
 * cast before it goes to ruleFieldsOf.
 */
type BulkChange = typeof FIRST;

/**
 * The text fields don't count: a reason or an approver without a new status changes nothing.
 */
const isNothing = ({ status, aware, highAlert }: BulkChange) =>
  [status, aware, highAlert].every(choice => choice === 'keep');

/** Only what was chosen is sent; everything else stays as each medicine has it. */
export const bulkFieldsOf = (form: BulkChange): Fields => ({
  ...(form.status !== 'keep' && ruleFieldsOf({ ...form, status: form.status as FormularyStatus })),
  ...(form.aware !== 'keep' && { awareCategory: form.aware || null }),
  ...(form.highAlert !== 'keep' && { isHighAlert: form.highAlert === 'yes' }),
});

/**
 * The ids are split off so that the rest can be handed on as a plain list change.
 */
export function BulkChangeModal({ ids, ...change }: ListChange & { ids: readonly string[] }) {
  const draft = useDraft({
    first: FIRST,
    // The message sits at the first field, though a choice in any of the three is enough to pass.
    check: form => (isNothing(form) ? { status: 'Choose what to change.' } : {}),
    // With only AWaRe set to "Not an antibiotic" and high alert set to "No", the fields sent are
    // awareCategory null and isHighAlert false, with nothing about the rule. If the answer has no
    // count, the number of ids stands in for it.
    save: async (form: BulkChange) =>
      (await pharmacyService.bulkUpdateFacilityDrugs(ids, bulkFieldsOf(form))).updated ?? ids.length,
    ...endsWith(change),
    done: updated => `${medicineCount(updated)} updated`,
    failed: 'Could not update the medicines',
  });
  // The current values decide which inputs are drawn: restriction rule and approver for restricted
  // and non-formulary only, the reason for any new status.
  const { field, values } = draft;
  return (
    <FormDialog
      title={`Change ${medicineCount(ids.length)}`}
      draft={draft}
      submit={`Apply to ${ids.length}`}
      onClose={change.onClose}
    >
      <Select
        label="Formulary rule"
        allowDeselect={false}
        mb="md"
        data={[
          KEEP,
          ...FORMULARY_STATUSES.options.map(({ value, label }) => ({
            value,
            label: `${label}: ${FORMULARY_HINTS[value]}`,
          })),
        ]}
        {...field('status')}
      />
      {(values.status === 'restricted' || values.status === 'non_formulary') && (
        <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
          <TextInput
            label="Restriction rule"
            placeholder={RULE_EXAMPLES.restrictionRule}
            {...field('restrictionRule')}
          />
          <TextInput label="Approved by (role)" placeholder={RULE_EXAMPLES.approver} {...field('approver')} />
        </SimpleGrid>
      )}
      {values.status !== 'keep' && (
        <TextInput
          label="Reason for the change"
          placeholder={RULE_EXAMPLES.reason}
          mb="md"
          {...field('reason')}
        />
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <Select
          label="AWaRe group"
          allowDeselect={false}
          data={[KEEP, { value: '', label: 'Not an antibiotic' }, ...AWARE_GROUPS.options]}
          {...field('aware')}
        />
        <Select
          label="High-alert medicine"
          allowDeselect={false}
          data={[KEEP, { value: 'yes', label: 'Yes' }, { value: 'no', label: 'No' }]}
          {...field('highAlert')}
        />
      </SimpleGrid>
    </FormDialog>
  );
}
