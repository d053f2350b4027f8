import { patientService } from '#areas/patients/services/patientService';
import { keptItem } from '#core/cache/keptItem';
import { emitDataChanged } from '#core/events/dataChanged';
import { asText, type Fields, idOf, isRecord, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { Toast } from '#ui/feedback/Toast';
import { type DeceasedListRow, toDeceasedListRow } from '../../services/death';
import { completeDeceasedCleanup } from '../../services/deathFollowUps';
import { isUnregistered } from '../../services/deathRules';
import { followLater } from '../../services/deathsToFollow';
import { type NewPostmortem, postmortemService } from '../../services/postmortemService';
import { registryService } from '../../services/registryService';
import { type DeathForm, deathRecordOf, doctorIdOf, patientChangesOf } from './deathForm';

export type AutopsyWish = Omit<NewPostmortem, 'deathRecordId'>;

/** An autopsy that was asked for at the registration and could not be ordered yet, until somebody orders it. */
export const autopsyWish = (patientId: string) =>
  keptItem<AutopsyWish | undefined>(`velto_autopsy_wish_${patientId}`, stored =>
    isRecord(stored) ? (stored as unknown as AutopsyWish) : undefined,
  );

const wishOf = (form: DeathForm): AutopsyWish => ({
  priority: form.autopsyPriority || 'routine',
  ...(form.autopsyDoctorId && { assignedDoctorId: form.autopsyDoctorId }),
  ...(form.autopsyReason.trim() && { reason: form.autopsyReason.trim() }),
});

const LATER = 'Use Order Autopsy on the record';

/** Answers what can be said of it; a failure is told by itself, since the death is registered all the same. */
async function orderAutopsy(death: DeceasedListRow, wish: AutopsyWish): Promise<string> {
  const kept = autopsyWish(death.patientId);
  if (!death._id || death._isLocal) {
    kept.write(wish);
    Toast.error(
      `Death registered offline — the autopsy could not be ordered. ${LATER} once you are online.`,
      7000,
    );
    return '';
  }
  try {
    const { caseNumber } = await postmortemService.create({ deathRecordId: death._id, ...wish });
    emitDataChanged('deaths', 'update');
    return ` · Autopsy ${caseNumber} ordered.`;
  } catch (error) {
    kept.write(wish);
    const reason = apiErrorMessage(error, '');
    Toast.error(
      `Death registered, but the autopsy could not be ordered${reason && `: ${reason}`}. ${LATER}.`,
      8000,
    );
    return '';
  }
}

/** A server that only says yes has registered the death all the same: then its register tells the rest. */
async function writtenDeath(answer: unknown, body: Fields, patient: Fields): Promise<DeceasedListRow> {
  const told = recordOf(answer, 'death') ?? {};
  const death = toDeceasedListRow({ ...body, deceased: patient, patient, bodyStatus: 'In Morgue', ...told });
  if (death._id) return death;
  const { rows } = await registryService.fetchAllDeathRecords().catch(() => ({ rows: [] }));
  return rows.find(({ patientId }) => patientId === death.patientId) ?? death;
}

export interface RegisteredDeath {
  death: DeceasedListRow;
  message: string;
}

/** Registers a death and does what follows from it. What could not be done stays open in its record. */
export async function registerDeath(
  patient: Fields,
  form: DeathForm,
  ward?: string,
): Promise<RegisteredDeath> {
  const patientId = idOf(patient);
  const body = deathRecordOf(form, patientId, ward);
  const answer = await registryService.createDeath(body, {
    deceased: patient,
    patient,
    bodyStatus: 'In Morgue',
    morgueBay: form.morgueBay,
  });
  const death = await writtenDeath(answer, body, patient);
  const changes = patientChangesOf(form);
  if (Object.keys(changes).length > 0) await patientService.update(patientId, changes).catch(() => {});
  const ordered = form.requestAutopsy ? await orderAutopsy(death, wishOf(form)) : '';
  // A bed that is given away before anybody knows of the death could get the next patient.
  if (isUnregistered(death)) followLater(death._id);
  else
    await completeDeceasedCleanup(patientId, {
      causeOfDeath: form.causeOfDeath,
      dateOfDeath: asText(body.dateOfDeath),
      placeOfDeath: asText(body.placeOfDeath),
      certifiedBy: doctorIdOf(form.pronouncingDoctor),
      notes: form.clinicalNotes,
    });
  return { death, message: `Death registered${ordered}` };
}
