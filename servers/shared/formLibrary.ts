import type { Call } from '../kit/routes';
import { sampleId } from '../kit/sample';
import { choice, formParts, question } from '../sample/formsKit';
import { type FormTemplate, formTemplates } from '../sample/formsNational';
import type { OwnForm } from '../sample/formsOwn';
import { type Facility, featuresOf, rungOf } from './levels';

/** The national library is built like a facility's own forms; it stands where no facility looks. */
export const LIBRARY = 'library';

/** A template of the library, with where it is offered. */
export interface LibraryForm extends OwnForm {
  /** A mark for each of the seven tiers: I suggested, O available, - not offered. */
  tiers?: string;
  departmentCodes?: readonly string[];
  /** Empty for all. */
  countries?: readonly string[];
  /** What was live before, for whoever has copied that. */
  formerLiveDraft?: FormTemplate['draft'];
}
export const libraryForms = (call: Call) => call.table<LibraryForm>('ehr:library-forms');

const TIER_NAMES = [
  'aid posts',
  'health posts',
  'health centres',
  'district hospitals',
  'provincial hospitals',
  'regional hospitals',
  'national hospitals',
];

/** "district hospitals and above" */
export function tiersLabelOf(marks = 'IIIIIII'): string {
  const tiers = [...marks].flatMap((mark, index) => (mark === '-' ? [] : [index]));
  if (tiers.length === 7) return 'every level';
  const [first] = tiers;
  if (first === undefined) return '';
  if (tiers.length === 7 - first) return `${TIER_NAMES[first]} and above`;
  return tiers.map(tier => TIER_NAMES[tier]).join(', ');
}

export function asLibraryForm({ _id, fit, version, draft, former, ...template }: FormTemplate): LibraryForm {
  const mark = fit === 'suggested' ? 'I' : 'O';
  const { formCode, name, description, departmentCodes } = template;
  return {
    _id,
    formCode,
    name,
    description,
    departmentCodes,
    category: 'general',
    status: 'active',
    currentVersion: version,
    placements: draft.placements,
    draft,
    liveDraft: draft,
    // Nobody fills a template in: its copies have versions of their own.
    versions: [
      { formCode, formName: name, version, source: 'custom', sections: draft.sections, fields: draft.fields },
    ],
    tiers: `---${mark.repeat(4)}`,
    countries: [],
    formerLiveDraft: former,
    facilityId: LIBRARY,
    updatedAt: '2026-01-10T00:00:00.000Z',
  } as LibraryForm;
}

/** What a new country begins with. */
export const starterTemplates: FormTemplate[] = [
  ...formTemplates,
  {
    _id: sampleId('form template', 'LIB_WOUND'),
    formCode: 'LIB_WOUND',
    name: 'Wound chart',
    description: 'Size and look of a wound, dressing by dressing.',
    version: 1,
    fit: 'available',
    tiersLabel: '',
    departmentCodes: [],
    draft: {
      ...formParts([
        [
          { key: 'wound', title: 'Wound' },
          [
            question('length', 'Length', 'number', { unit: 'cm' }),
            choice('look', 'Looks', 'Clean, Moist, Infected', { required: true }),
          ],
        ],
      ]),
      placements: [{ touchpoint: 'ipd.nursing', requirement: 'optional', frequency: 'unlimited' }],
    },
  },
];

/** What the library offers to the facility that asks. */
export function libraryTemplates(call: Call): FormTemplate[] {
  const { countryCode = '' } = call.table<Facility>('ehr:facilities').get(call.facilityId) ?? {};
  const { levelScheme, serviceLevel } = featuresOf(call).get(call.facilityId) ?? {};
  const tier = rungOf(call, levelScheme, serviceLevel)?.tier;
  return libraryForms(call)
    .all()
    .filter(({ countries = [] }) => countries.length === 0 || countries.includes(countryCode))
    .flatMap(form => {
      const { _id, formCode, name, description = '', currentVersion, liveDraft, tiers = 'IIIIIII' } = form;
      const mark = tier ? tiers[tier - 1] : 'O';
      if (form.status !== 'active' || !currentVersion || !liveDraft || mark === '-') return [];
      return {
        _id,
        formCode,
        name,
        description,
        version: currentVersion,
        draft: liveDraft,
        fit: mark === 'I' ? ('suggested' as const) : ('available' as const),
        tiersLabel: tiersLabelOf(tiers),
        departmentCodes: [...(form.departmentCodes ?? [])],
        former: form.formerLiveDraft,
      };
    });
}
