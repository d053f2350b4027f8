import { asText, type Fields } from '#core/kit/answers';

/** The kinds of encounter that forms are filed under, and where a row keeps the identifier. */
export const ENCOUNTER_TYPES = {
  OPD: { names: ['OPD'], ids: ['encounterId', 'visitId'] },
  IPD: { names: ['IPD'], ids: ['admissionId', 'encounterId'] },
  ED: { names: ['ED', 'EMERGENCY'], ids: ['emergencyVisitId', 'encounterId'] },
} as const;

export type FormEncounterType = keyof typeof ENCOUNTER_TYPES;

/** Where in the care pathway somebody fills forms for an encounter. */
export const FORM_TOUCHPOINT_BY_ROLE = {
  doctor: { OPD: 'opd.consultation', IPD: 'ipd.ward_round', ED: 'ed.assessment' },
  nurse: { OPD: 'opd.triage', IPD: 'ipd.nursing', ED: 'ed.triage' },
} as const;

export interface FormEncounter {
  encounterType?: FormEncounterType;
  encounterId?: string;
  admissionId?: string;
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

/** What a form is filed against, read from an encounter's row. Never the patient's own identifier. */
export function encounterFormContext(row: Fields | null | undefined, patientId?: string): FormEncounter {
  const named = asText(row?.type || row?.encounterType).toUpperCase();
  const found = Object.entries(ENCOUNTER_TYPES).find(([, { names }]) =>
    (names as readonly string[]).includes(named),
  );
  if (!found || !row) return {};
  const encounterType = found[0] as FormEncounterType;
  const isUsable = (id: unknown): id is string =>
    typeof id === 'string' && UUID.test(id) && id.toLowerCase() !== patientId?.toLowerCase();
  const encounterId = found[1].ids.map(name => row[name]).find(isUsable);
  return {
    encounterType,
    ...(encounterId && { encounterId }),
    ...(encounterId && encounterType === 'IPD' && { admissionId: encounterId }),
  };
}
