import {
  type ClinicalFormDefinition,
  defineForm,
  type FormField,
} from '#areas/forms/services/formDefinition';
import { day, yesNo } from '#areas/forms/services/questions';
import type { HctCatalogue } from '../services/hctService';

export const HCT_STEPS = [
  { key: 'a', label: 'A · Client' },
  { key: 'b', label: 'B · Risk' },
  { key: 'c', label: 'C · Consent' },
  { key: 'd', label: 'D · Testing' },
  { key: 'finish', label: 'Finish' },
] as const;
export type HctStep = (typeof HCT_STEPS)[number]['key'];

const option = (value: string, label: string) => ({ value, label });

export const HCT_TEST_RESULTS = [
  option('reactive', 'Reactive'),
  option('non_reactive', 'Non-reactive'),
  option('invalid', 'Invalid'),
];
const SEXES = [option('M', 'Male'), option('F', 'Female'), option('TG', 'Transgender')];

const when = (field: string, value: unknown) => ({ conditional: { field, operator: 'equals', value } });

/** The questions of one step, as far as the server offers answers to them. */
export function hctForm(step: HctStep, lists: HctCatalogue): ClinicalFormDefinition {
  const choice = (code: string, label: string, list: string, more: Partial<FormField> = {}): FormField[] =>
    lists[list]?.length ? [{ code, label, type: 'select', options: lists[list], ...more }] : [];
  const several = { type: 'multiselect', look: 'chips', wide: true } as const;
  const test = (number: 1 | 2 | 3, shown: Partial<FormField> = {}): FormField[] => [
    ...choice(`test${number}Kit`, 'Kit', 'testKits', shown),
    { code: `test${number}Lot`, label: 'Lot number', type: 'text', ...shown },
    {
      code: `test${number}Result`,
      label: 'Result',
      type: 'radio',
      look: 'buttons',
      options: HCT_TEST_RESULTS,
      ...shown,
    },
  ];
  const tests = [
    test(1),
    test(2, when('test1Result', 'reactive')),
    test(3, {
      conditional: {
        all: [
          { field: 'test1Result', operator: 'equals', value: 'reactive' },
          { field: 'test2Result', operator: 'equals', value: 'reactive' },
        ],
      },
    }),
  ];
  const fields: Record<Exclude<HctStep, 'd'>, FormField[]> = {
    a: [
      day('testDate', 'Date of the session'),
      ...choice('entryPoint', 'Entry point', 'entryPoints', { required: true }),
      { code: 'sexRecorded', label: 'Sex', type: 'select', options: SEXES },
      ...choice('maritalStatus', 'Marital status', 'maritalStatuses'),
      yesNo('testedBefore', 'Tested before?'),
      day('lastTestDate', 'Last test', when('testedBefore', true)),
      ...choice('previousResult', 'Its result', 'previousResults', when('testedBefore', true)),
    ],
    b: [
      ...choice('targetPopulation', 'Target population', 'targetPopulations'),
      ...choice('riskFactors', 'Risks of the last year', 'riskFactors', several),
      ...choice('partnerStatus', 'HIV status of the partner', 'partnerStatuses'),
    ],
    c: [
      yesNo('preTestCounselling', 'Pre-test counselling given'),
      yesNo('knownPositive', 'Known to be HIV positive'),
      yesNo('testingDeclined', 'Client declines the test'),
      yesNo('consentSigned', 'Consent signed'),
      ...choice('consentSignedBy', 'Signed by', 'consentSigners', when('consentSigned', true)),
      {
        code: 'guardianName',
        label: 'Name of the guardian',
        type: 'text',
        ...when('consentSignedBy', 'guardian'),
      },
      {
        code: 'consentSignature',
        label: 'Signature of the client or guardian',
        type: 'signed',
        wide: true,
        ...when('consentSigned', true),
      },
      {
        code: 'counsellorSignature',
        label: 'Signature of the counsellor',
        type: 'signed',
        wide: true,
        ...when('consentSigned', true),
      },
    ],
    finish: [
      yesNo('postTestCounselling', 'Post-test counselling given'),
      ...choice('otherServices', 'Other services given', 'otherServices', several),
      { code: 'notes', label: 'Notes', type: 'textarea' },
    ],
  };
  const { label } = HCT_STEPS.find(({ key }) => key === step)!;
  return defineForm({
    formCode: `HCT_${step}`,
    formName: label,
    sections:
      step === 'd'
        ? tests.map((each, at) => ({ key: `test${at + 1}`, title: `Test ${at + 1}`, fields: each }))
        : [{ key: step, title: label, fields: fields[step] }],
  });
}

/** What a consent step says in any case: unanswered is sent as such. */
export const CONSENT_FIELDS = [
  ...['preTestCounselling', 'consentSigned', 'consentSignedBy', 'guardianName'],
  ...['testingDeclined', 'knownPositive'],
];
