import { Radio, Stack, Text, TextInput } from '@mantine/core';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type FacilityDrug, pharmacyService } from '../services/pharmacyService';
import { endsWith, type ListChange } from './listChange';
import {
  FORMULARY_HINTS,
  FORMULARY_STATUSES,
  type FormularyStatus,
  formularyStatusOf,
  medicineDisplayName,
} from './medicineList';
import { readFacilityDrug } from './readFacilityDrug';

interface FormularyRule {
  status: FormularyStatus;
  restrictionRule: string;
  approver: string;
  reason: string;
}

/** What is stored of a rule: a formulary medicine has neither a condition nor somebody who approves. */
export function ruleFieldsOf({ status, restrictionRule, approver, reason }: FormularyRule): Fields {
  const isOpen = status === 'formulary';
  return {
    formularyStatus: status,
    restrictionRule: isOpen ? null : restrictionRule.trim() || null,
    requiresApprovalFrom: isOpen ? null : approver.trim() || null,
    ...(reason.trim() && { statusReason: reason.trim() }),
  };
}

export const RULE_EXAMPLES = {
  restrictionRule: 'e.g. ID physician sign-off required',
  approver: 'e.g. Senior Pharmacist',
  reason: 'e.g. Drug & Therapeutics Committee, 20 Nov',
};

const ruleOf = (drug: FacilityDrug): FormularyRule => ({
  status: formularyStatusOf(drug),
  restrictionRule: asText(drug.restrictionRule),
  approver: asText(drug.requiresApprovalFrom),
  reason: '',
});

export function FormularyRuleModal({ drug, ...change }: ListChange & { drug: FacilityDrug }) {
  const draft = useDraft<FormularyRule, string>({
    first: ruleOf(drug),
    meanwhile: {
      read: async () => {
        const now = await readFacilityDrug(drug);
        return now && ruleOf(now);
      },
      parts: [
        {
          label: 'Rule',
          fields: ['status', 'restrictionRule', 'approver'],
          text: ({ status, restrictionRule, approver }) =>
            [FORMULARY_STATUSES.label(status), restrictionRule, approver].filter(Boolean).join(' · '),
        },
      ],
    },
    save: async rule => {
      await pharmacyService.updateFacilityDrug(idOf(drug), ruleFieldsOf(rule));
      return `${asText(drug.genericName)}: ${FORMULARY_STATUSES.label(rule.status)}`;
    },
    ...endsWith(change),
    done: text => text,
    failed: 'Could not change the rule',
  });
  const { field, values } = draft;
  return (
    <FormDialog
      title={`Formulary rule: ${medicineDisplayName(drug)}`}
      draft={draft}
      submit="Save rule"
      onClose={change.onClose}
    >
      <Radio.Group aria-label="Formulary rule" mb="md" {...field('status')}>
        <Stack gap="xs">
          {FORMULARY_STATUSES.options.map(({ value, label }) => (
            <Radio.Card key={value} value={value} p="sm" radius="md">
              <Text size="sm" fw={600} c={`${FORMULARY_STATUSES.color(value)}.8`}>
                {label}
              </Text>
              <Text size="sm" c="gray.7">
                {FORMULARY_HINTS[value]}
              </Text>
            </Radio.Card>
          ))}
        </Stack>
      </Radio.Group>
      {values.status !== 'formulary' && (
        <>
          <TextInput
            label="Restriction rule"
            placeholder={RULE_EXAMPLES.restrictionRule}
            mb="md"
            {...field('restrictionRule')}
          />
          <TextInput
            label="Approved by (role)"
            placeholder={RULE_EXAMPLES.approver}
            mb="md"
            {...field('approver')}
          />
        </>
      )}
      <TextInput
        label="Reason for the change"
        placeholder={RULE_EXAMPLES.reason}
        mb="md"
        {...field('reason')}
      />
    </FormDialog>
  );
}
