/*
 * Gathers the sentences a doctor should read before ordering pictures. One function weighs a
 * wanted examination against allergies, earlier requests and what the record knows of the patient;
 * the one for outside providers first translates a catalogue entry into the same shape and then
 * calls it. An empty list means that nothing speaks against the order. Nothing is blocked here:
 * the result is text, and an unread record or allergy list leads to a question instead of silence.
 */
import type { CatalogItem } from '#areas/laboratory/services/externalDiagnosticsService';
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import { magnetDoubt } from '#areas/laboratory/services/magnet';
import { radiationDoubt, reachesWomb } from '#areas/laboratory/services/radiation';
import type { Patient } from '#areas/patients/services/patient';
import { allergyFindings } from '#core/clinical/allergyComparison';
import { type AllergyState, everyAllergy } from '#core/clinical/allergyState';
import { isNameless } from '#core/clinical/allergyWords';
import { asText, type Fields } from '#core/kit/answers';
import { formatDateTime, parseMoment, timeNow } from '#core/kit/dates';
import { plainText } from '#core/kit/words';
import { isRefusedEntry } from '#core/offline/localIds';
import type { ImagingDraft } from './imagingRequest';

type Wanted = Pick<ImagingDraft, 'modality' | 'bodyPart' | 'laterality' | 'requiresContrast'>;

const DAY = 86_400_000;
/**
 * Both patterns look for a part of the status, so "cancelled" and "canceled" are caught alike.
 */
const WITHDRAWN = /cancel|reject|revok|discontinu|declin|error/;
const REPORTED = /reported|dispatched|completed/;

function contrastDoubts({ modality, requiresContrast }: Wanted, allergies: AllergyState): string[] {
  if (!requiresContrast) return [];
  const every = everyAllergy(allergies);
  const unknown = 'It is not known whether contrast medium was ever badly taken.';
  // Silence needs a clear "none". Every other state without names, such as a list that failed to
  // load or a patient nobody asked, gives the sentence that it is not known.
  if (every.kind !== 'named') return every.kind === 'none' ? [] : [unknown];
  const known = every.allergies;
  // A magnet uses another contrast medium than rays do, so iodine is no reason against it, and the
  // names are searched directly. For all else the allergies are compared with iodinated media as
  // if these were a drug, and those that could not be compared are dropped.
  const against =
    modality === 'mri'
      ? known.filter(({ substance }) => /gadolin|contrast/i.test(substance))
      : allergyFindings({ drug: 'iodinated contrast media' }, known)
          .filter(({ answer }) => answer !== 'notCompared')
          .map(({ allergy }) => allergy);
  // Both kinds can appear together: a named substance that speaks against it, and the remark that
  // something more is left unknown.
  return [
    ...against.map(
      ({ substance, reaction }) =>
        `Contrast medium, and the record says: ${substance}${reaction ? ` (${reaction})` : ''}.`,
    ),
    ...(every.rest || known.some(({ substance }) => isNameless(substance)) ? [unknown] : []),
  ];
}

type Known = Partial<Pick<Patient, 'pregnancy' | 'implants'>>;

/** Of a man nobody asks about a pregnancy, read or not. */
export const knownOf = ({ gender }: Fields, record: Patient | undefined): Known | undefined =>
  record ?? (/^m/i.test(asText(gender)) ? {} : undefined);

/**
 * What has to be asked before an examination is ordered: rays in a pregnancy, a pacemaker in a magnet, contrast medium against
 * an allergy, the same one twice. Without `patient` nobody could read the record.
 */
export function imagingDoubts(
  wanted: Wanted,
  allergies: AllergyState,
  earlier: readonly ImagingRequest[],
  patient: Known | undefined,
  now = timeNow().getTime(),
): string[] {
  const again = earlier.find(request => {
    if (isRefusedEntry(request)) return false;
    // A time that cannot be read becomes 0, long ago. A reported examination then no longer counts
    // as a repetition, while one still awaited counts at any age.
    const at = parseMoment(asText(request.requestedAt || request.createdAt))?.getTime() ?? 0;
    const isSame = (['modality', 'bodyPart', 'laterality'] as const).every(
      part => plainText(request[part]) === plainText(wanted[part]),
    );
    const status = plainText(request.status);
    // Requested eleven days ago and not reported: told. Reported and four hours old: told.
    // Reported and eleven days old: not told, as a follow-up is likely meant.
    return isSame && !WITHDRAWN.test(status) && (!REPORTED.test(status) || now - at < DAY);
  });
  // The question about a pregnancy stands in for the doubt about rays when there is no record to
  // take it from. Doubts that do not apply come back empty and are filtered out.
  return [
    ...(!patient && reachesWomb(wanted)
      ? ['The record could not be read. Is a pregnancy ruled out? The rays can harm a child.']
      : []),
    ...[radiationDoubt(wanted, patient?.pregnancy), magnetDoubt(wanted, patient?.implants)].filter(Boolean),
    ...contrastDoubts(wanted, allergies),
    ...(again
      ? [
          `The same was ordered before${again.requestedAt || again.createdAt ? `, ${formatDateTime(again.requestedAt || again.createdAt)}` : ''}.`,
        ]
      : []),
  ];
}

/** The kinds of pictures by the codes under which outside providers offer them. */
const DICOM_KINDS: Readonly<Record<string, string>> = {
  CR: 'x_ray',
  CT: 'ct_scan',
  DX: 'x_ray',
  MG: 'mammography',
  MR: 'mri',
  NM: 'bone_scan',
  PT: 'pet_scan',
  RF: 'fluoroscopy',
  XA: 'fluoroscopy',
};

/** The same of a picture that an outside provider takes, who may have asked about metal already. */
export function outsideImagingDoubts(
  { name = '', standardCode = '', modality = '', aoeQuestions = [] }: CatalogItem,
  allergies: AllergyState,
  patient: Known | undefined,
): string[] {
  // The standard code goes first, then the modality read as such a code, then the modality as it
  // stands. "CT" becomes "ct_scan"; a laboratory code like "2276-4" finds nothing.
  const kind = DICOM_KINDS[standardCode] ?? DICOM_KINDS[modality] ?? modality;
  // "With and without contrast" are two series, one of them with it.
  const besides = name.replace(/(without|non-?) ?contrast/gi, '…');
  // "With and without contrast" has become "with and …", which the second half of the pattern
  // catches. "Without contrast" has become "…" alone and matches neither half.
  const requiresContrast = /contrast|\bwith\W*(and|or)?\W*…/i.test(besides);
  // The catalogue has no field for the region, so the whole name is searched for it.
  const wanted = { modality: kind, bodyPart: name, laterality: '', requiresContrast };
  // An implant on record outweighs the provider's form: the doubt that names it must stay.
  const isAsked = !patient?.implants?.length && aoeQuestions.some(text => /implant|pacemaker/i.test(text));
  // Called without implants, magnetDoubt gives the general question, and only that exact sentence
  // is taken out. Earlier requests are not compared here, hence the empty list.
  return imagingDoubts(wanted, allergies, [], patient)
    .filter(doubt => !isAsked || doubt !== magnetDoubt(wanted))
    .map(doubt => `${name}: ${doubt}`);
}
