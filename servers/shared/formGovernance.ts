import type { BlockHints, StandardBlockTemplate } from '#areas/forms/services/formBlocks';
import type { Call } from '../kit/routes';
import { blockHints, standardBlocks, touchpoints } from '../sample/formsNational';
import { type Facility, featuresOf, rungOf } from './levels';

/** What the health authorities decide about the forms that facilities build, as all who check a form read it. */

export interface FormLimits {
  maxActiveForms: number;
  maxFieldsPerForm: number;
}
const USUAL: FormLimits = { maxActiveForms: 40, maxFieldsPerForm: 300 };
const SMALL: Record<number, FormLimits> = {
  1: { maxActiveForms: 10, maxFieldsPerForm: 100 },
  2: { maxActiveForms: 10, maxFieldsPerForm: 100 },
  3: { maxActiveForms: 20, maxFieldsPerForm: 200 },
};

export interface OwnLimits {
  maxActiveForms: number | null;
  maxFieldsPerForm: number | null;
}
export const ownLimitsOf = (call: Call) => call.table<OwnLimits>('ehr:form-limits');

/** A facility's own numbers, where the authority has set any; else those of its level. */
export function formLimitsOf(call: Call, facilityId = call.facilityId) {
  const { levelScheme, serviceLevel } = featuresOf(call).get(facilityId) ?? {};
  const tier = rungOf(call, levelScheme, serviceLevel)?.tier;
  const level = SMALL[tier ?? 0] ?? USUAL;
  const { maxActiveForms = null, maxFieldsPerForm = null } = ownLimitsOf(call).get(facilityId) ?? {};
  return {
    tier,
    level,
    set: { maxActiveForms, maxFieldsPerForm },
    applies: {
      maxActiveForms: maxActiveForms ?? level.maxActiveForms,
      maxFieldsPerForm: maxFieldsPerForm ?? level.maxFieldsPerForm,
    },
  };
}

export const EVERY_COUNTRY = '*';
export const blockPolicyOf = (call: Call) =>
  call.table<{ blocks: readonly string[] }>('ehr:form-block-policy');

/** The blocks that a form at a point of care must have: the country's own list, else that of all, else the built-in one. */
export function requiredBlocksOf(call: Call, country: string, touchpoint: string) {
  const own =
    country === EVERY_COUNTRY ? undefined : blockPolicyOf(call).get(`${country} ${touchpoint}`)?.blocks;
  const all = blockPolicyOf(call).get(`${EVERY_COUNTRY} ${touchpoint}`)?.blocks;
  return { own, all, effective: own ?? all ?? blockHints[touchpoint]?.required ?? [] };
}

export function blockHintsOf(call: Call): Readonly<Record<string, BlockHints>> {
  const { countryCode = '' } = call.table<Facility>('ehr:facilities').get(call.facilityId) ?? {};
  const hints = touchpoints.flatMap(({ code }) => {
    const required = requiredBlocksOf(call, countryCode, code).effective;
    const { required: _, ...rest } = blockHints[code] ?? {};
    return required.length > 0 || blockHints[code]
      ? [[code, { ...rest, ...(required.length > 0 && { required }) }]]
      : [];
  });
  return Object.fromEntries(hints);
}

export const retiredVersionsOf = (call: Call) => call.table('ehr:retired-block-versions');

/** The standard blocks, with the former versions that may be published no more. */
export const standardBlocksOf = (call: Call): StandardBlockTemplate[] =>
  standardBlocks.map(block => ({
    ...block,
    ...(block.previousVersions && {
      previousVersions: block.previousVersions.map(each => ({
        ...each,
        ...(retiredVersionsOf(call).get(`${block.code} ${each.version}`) && { retired: true }),
      })),
    }),
  }));
