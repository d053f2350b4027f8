/*
 * Holds the form for an examination with pictures and turns it into the request that is sent. The
 * draft keeps text as typed, with an empty string for what was not said; the conversion trims it,
 * composes a description of the study, adds the visit and drops what stayed empty. The check for a
 * missing side works on the same draft and relies on the empty string too.
 */
import { RADIOLOGY_MODALITIES } from '#areas/laboratory/shared/imaging/imagingWords';
import { namedVisitOf, patientOf } from '#areas/patients/services/patient';
import type { Fields } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { OrderPatient, VisitLink } from '../../shared/orderTypes';

export interface ImagingDraft {
  modality: string;
  bodyPart: string;
  laterality: string;
  views: string[];
  reason: string;
  suspectedDiagnosis: string;
  icd10Code: string;
  priority: string;
  /** Local, as it is typed. */
  scheduledAt: string;
  schedulingLocation: string;
  patientTransportRequired: boolean;
  requiresContrast: boolean;
  specialInstructions: string;
}

/**
 * The side starts empty and not as "none", so that lacksSide can tell an open question from an
 * answer.
 */
export const EMPTY_IMAGING: ImagingDraft = {
  modality: '',
  bodyPart: '',
  laterality: '',
  views: [],
  reason: '',
  suspectedDiagnosis: '',
  icd10Code: '',
  priority: 'routine',
  scheduledAt: '',
  schedulingLocation: '',
  patientTransportRequired: false,
  requiresContrast: false,
  specialInstructions: '',
};

/** From which sides pictures are taken, by the kind of examination. */
export const VIEWS: Readonly<Record<string, readonly string[]>> = {
  x_ray: ['AP', 'PA', 'Lateral', 'Oblique'],
  ct_scan: ['Axial', 'Coronal', 'Sagittal'],
  mri: ['Axial', 'Coronal', 'Sagittal'],
  mammography: ['CC', 'MLO'],
};

/**
 * "No side" is an answer of its own: it is sent along and ends the question for the side.
 */
export const SIDES = [
  { value: 'left', label: 'Left' },
  { value: 'right', label: 'Right' },
  { value: 'bilateral', label: 'Both sides' },
  { value: 'none', label: 'No side' },
] as const;

/**
 * Whole words only, with or without a plural s. "Arm" is therefore not found inside "forearm",
 * which has its own place, and "Chest" matches nothing.
 */
const IN_PAIRS =
  /\b(arm|forearm|elbow|wrist|hand|finger|thumb|shoulder|clavicle|scapula|humerus|radius|ulna|hip|femur|thigh|knee|patella|leg|tibia|fibula|ankle|foot|feet|heel|toe|eye|orbit|ear|mastoid|breast|kidney|rib|limb)s?\b/i;

/** Whether the side has to be said: an arm without one may be the wrong arm. */
export const lacksSide = ({ bodyPart, laterality }: Pick<ImagingDraft, 'bodyPart' | 'laterality'>): boolean =>
  laterality === '' && IN_PAIRS.test(bodyPart);

export function toImagingRequest(draft: ImagingDraft, patient: OrderPatient, visit?: VisitLink): Fields {
  const { modality, views } = draft;
  const region = draft.bodyPart.trim();
  const examination = RADIOLOGY_MODALITIES.label(modality);
  // The description leaves out empty parts: "Chest", "X-Ray" and the views PA and Lateral give
  // "Chest X-Ray PA/Lateral". A visit handed over goes before the one named in the patient's
  // record, and a time that cannot be parsed becomes undefined.
  const request = {
    patientId: patientOf(patient)._id,
    modality,
    bodyPart: region,
    studyDescription: [region, examination, views.join('/')].filter(Boolean).join(' '),
    clinicalIndication: draft.reason.trim(),
    priority: draft.priority,
    laterality: draft.laterality,
    views,
    suspectedDiagnosis: draft.suspectedDiagnosis.trim(),
    icd10Code: draft.icd10Code.trim(),
    scheduledAt: parseMoment(draft.scheduledAt)?.toISOString(),
    schedulingLocation: draft.schedulingLocation.trim(),
    patientTransportRequired: draft.patientTransportRequired,
    requiresContrast: draft.requiresContrast,
    specialInstructions: draft.specialInstructions.trim(),
    encounterId: visit?.encounterId || namedVisitOf(patient)._id,
    encounterType: visit?.encounterType,
  };
  // Only undefined and empty text are dropped. False stays, as "no contrast" is a statement, and
  // so does an empty list of views.
  return Object.fromEntries(
    Object.entries(request).filter(([, value]) => value !== undefined && value !== ''),
  );
}
