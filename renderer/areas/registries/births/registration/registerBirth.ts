/*
 * Registers babies from a filled form, changes registrations, and then writes what hangs on them:
 * the child's blood group, names, a place in the newborn unit. A new baby goes through
 * registerBaby and registerOne, and a live one on through sendBirth; a change goes through
 * changeBirth, which sends only the facts that differ between two forms. The registration is
 * written first in both, so later failures are worded as "saved, but" or shown as warnings.
 * Neither path calls isNewHere: whoever registers has to ask it beforehand.
 */
import { activityLogService } from '#areas/facility/services/activityLogService';
import { patientService } from '#areas/patients/services/patientService';
import { isNobodyElse } from '#areas/patients/shared/OtherRecords';
import { ApiError, inOtherWords, statusOf } from '#core/http/ApiError';
import { type Fields, isRecord } from '#core/kit/answers';
import { dateOnly, daysBetween } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { isServerAvailable } from '#core/offline/availability';
import { READING_TIME } from '#ui/data/tellDone';
import { askPerson } from '#ui/dialogs/usePrompt';
import { patientName } from '#ui/people/patientFacts';
import type { Birth } from '../../services/birth';
import { createBirthWithRetry, writtenBirth } from '../../services/birthCalls';
import { type BirthDoseOutcome, buildBirthDoseOutcome } from '../../services/birthVaccinations';
import { joinDelivery, othersOfDelivery } from '../../services/deliveries';
import { registryService } from '../../services/registryService';
import { withDeniedRight } from '../deniedRight';
import { noteBirthChange } from '../noteBirthChange';
import {
  accountOf,
  admissionBody,
  BIRTH_FORM_RULES,
  type BirthForm,
  backDating,
  birthBody,
  birthFacts,
  changedFacts,
  type Delivery,
  formOfBirth,
  isLate,
  momentOf,
  stillbirthBody,
  stillbirthFacts,
} from './birthForm';

export interface RegisteredBaby {
  birth: Birth;
  form: BirthForm;
  /** Only this device has it. */
  waits: boolean;
  /** What all babies of the delivery are registered under. */
  groupId: string;
  /**
   * Unset for a stillbirth, with which no doses are sent.
   */
  doses?: BirthDoseOutcome;
}

const FAILED = 'Failed to register birth.';
const textOf = (error: unknown) => apiErrorMessage(error, FAILED);

/** In the words that help at this form. */
function explained(error: unknown): unknown {
  const text = textOf(error);
  const status = statusOf(error);
  const details = { status, data: isRecord(error) ? (error.data as Fields) : undefined };
  // The tests run in this order, so a conflict that mentions a bed is taken for one about the bed,
  // whatever else it says. The final full stop is cut before the advice is added: "Bed is taken."
  // becomes "Bed is taken. Pick another NICU bed."
  if (status === 409 && /\bbed\b/i.test(text))
    return new ApiError(`${text.replace(/\.$/, '')}. Pick another NICU bed.`, {
      ...details,
      data: undefined,
    });
  if (status === 409 && /already registered/i.test(text))
    return new ApiError(
      `${text.replace(/\.$/, '')}. If this is another baby of the same delivery, choose how many were born, and "Begin here" beside its place.`,
      { ...details, data: undefined },
    );
  if (status === 409 && /registrationnumber/i.test(text))
    return new ApiError(
      `Registration failed after retries. The server generated a duplicate registration number. Please try again. Server detail: ${text}`,
      { ...details, data: undefined },
    );
  // Whatever matches none of these goes on as the same error object, with its own status and data.
  return error;
}

/**
 * Fits PostgreSQL's "function similarity(text, text) does not exist", which comes up where the
 * pg_trgm extension is not installed.
 */
const CANNOT_COMPARE = /function similarity|similarity\(text, text\)/i;

/** The search for doubles may be out of order: whether this birth is a new one, only a person can say then. */
async function sendBirth(body: Fields, shown: Fields, userId: string): Promise<unknown> {
  const options = { localOnlyFields: shown };
  try {
    return await createBirthWithRetry(body, options);
  } catch (error) {
    // Any other failure goes straight to the caller; the question is asked only where the
    // comparison itself broke down.
    if (!CANNOT_COMPARE.test(textOf(error))) throw error;
    const isNew = await askPerson({
      title: 'Is this birth new?',
      message:
        'The server cannot look for births that are registered already. If nobody has registered this baby yet, register it now; your name stands beside that decision.',
      confirmLabel: 'It is new: register it',
    });
    // This text matches none of the patterns in explained, so the form shows it as it stands.
    if (!isNew) throw new ApiError('Nothing was registered.');
    const override = {
      duplicateOverrideReason: 'Similarity function unavailable — override approved',
      duplicateOverriddenBy: userId,
    };
    // The same body goes out again, with the same temporary child if it has one, plus who decided
    // and why. If this attempt fails too, nobody is asked again.
    return createBirthWithRetry({ ...body, ...override }, options);
  }
}

const temporaryChild = () => {
  // Eight random digits to base 36: a 7 stays 7, a 35 becomes Z.
  const word = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
  return `TEMP-${word.toUpperCase()}`;
};

/** A child whose birth is registered late may have been treated here long before, and gets a second record by it. */
export async function isNewHere(form: BirthForm, mother: { id: string; lastName: string }): Promise<boolean> {
  const { firstName, birthDate, sex } = form;
  // Only a live birth that is registered late leads to a search; everything else counts as new at
  // once.
  if (form.outcome === 'stillbirth' || !isLate(form)) return true;
  const lastName = form.lastName.trim() || mother.lastName;
  // Without a name, a twin who is registered already would be asked about.
  const twins = await othersOfDelivery(mother.id, momentOf(form)).catch(() => undefined);
  // Searches by the typed name, or the mother's last name where the baby has none of its own yet.
  // The advice about twins is added only if they could not be loaded; an empty list of twins is a
  // valid answer and adds nothing.
  return isNobodyElse({
    queries: [{ firstName: firstName.trim(), lastName, dateOfBirth: birthDate, gender: sex }],
    confirmLabel: 'Register it anyway',
    advice: [
      !twins && 'Her other babies could not be loaded: this may be a twin who is registered already.',
      'A birth that is registered gives the child a record of its own. The two stay apart: open the other one, too, before you treat the child.',
    ]
      .filter(Boolean)
      .join(' '),
    // Leaves out the twins that are known, and records whose date of birth is 366 days or more
    // away on either side: 365 days apart is still shown. A record without a date of birth stays
    // in, since nothing rules it out.
    mayBe: ({ _id, dateOfBirth }) =>
      !twins?.some(({ childPatientId }) => childPatientId === _id) &&
      (!dateOfBirth || Math.abs(daysBetween(dateOnly(dateOfBirth), birthDate)) < 366),
  });
}

/**
 * An answer that is no record counts as one from the server, not as waiting.
 */
const isWaiting = (answer: unknown): boolean =>
  isRecord(answer) && Boolean(answer._offlineQueued || answer._isLocal);

interface Registering extends Delivery {
  /** The first ones were registered by somebody else. */
  joinsOthers?: boolean;
  motherName: string;
}

/** Registers one baby, alive or not. */
export async function registerBaby(form: BirthForm, registering: Registering): Promise<RegisteredBaby> {
  // Whoever registered the first babies too already holds their group, so nothing has to be looked
  // up.
  if (!registering.joinsOthers) return registerOne(form, registering);
  // A failed lookup gives undefined, not an empty list: the baby is registered either way, but
  // only the failure leads to the warning below.
  const others = await othersOfDelivery(registering.motherId, momentOf(form)).catch(() => undefined);
  // Has to come before registering, because the group goes out in the body of the registration.
  const groupId = await joinDelivery(others ?? [], registering.groupId);
  const registered = await registerOne(form, { ...registering, groupId });
  if (!others) {
    const { Toast } = await import('#ui/feedback/Toast');
    Toast.warning(
      'The baby is registered, but the others of this delivery could not be looked up. Check in the register that nobody has registered it before.',
      READING_TIME,
    );
  }
  return registered;
}

/**
 * Sends one baby and returns it with its form and group. The steps that follow a live birth run
 * one after the other, and failures of the name and blood group updates are caught on the way, so
 * they can't make a finished registration look failed.
 */
async function registerOne(form: BirthForm, registering: Registering): Promise<RegisteredBaby> {
  const { desk, motherName, userId, groupId } = registering;
  const isStill = form.outcome === 'stillbirth';
  // What lists show of it until the server has answered.
  const shown = {
    motherName,
    attendingClinicianName: form.clinician?.name,
    patientName: `${form.firstName} ${form.lastName}`.trim() || `Baby of ${motherName}`,
  };
  const log = (birth: Birth) => {
    const module = BIRTH_FORM_RULES[desk].logsNew;
    const resourceType = isStill ? 'StillbirthRecord' : 'BirthRecord';
    // The nurse's desk has an empty name here and so logs no new registration. The call is not
    // awaited: the registration does not wait for the log.
    if (module)
      void activityLogService.log({
        action: 'CREATE',
        module,
        page: 'birth-management',
        resourceType,
        resourceId: birth._id,
      });
  };
  try {
    // A stillbirth ends in this branch: no temporary child, no question about doubles, no blood
    // group and no doses.
    if (isStill) {
      const answer = await registryService.createStillbirth(stillbirthBody(form, registering), {
        localOnlyFields: shown,
      });
      const birth = writtenBirth(answer);
      log(birth);
      return { birth, form, groupId, waits: isWaiting(answer) };
    }
    // Without a connection the child has a name of this device, under which its record can be written to. The line may
    // break while this is on its way: a blood group must find the child all the same.
    const childId = form.bloodGroup || !isServerAvailable('ehr') ? temporaryChild() : '';
    // An empty childId spreads to nothing, so the body then carries neither of the two fields.
    const named = childId && { childPatientId: childId, _tempChildPatientId: childId };
    const body: Fields = { ...birthBody(form, registering), ...named };
    const answer = await sendBirth(body, shown, userId);
    const birth = writtenBirth(answer);
    const waits = isWaiting(answer);
    log(birth);
    // Some servers keep no names with a new registration.
    const isNameless = birth._id && !waits && form.firstName.trim() && !birth.firstName;
    // Sends the names once more as a change. If that fails it is passed over in silence, and the
    // birth is returned as registered.
    if (isNameless) {
      const { childFirstName, childLastName } = body;
      await registryService.updateBirth(birth._id, { childFirstName, childLastName }).catch(() => {});
    }
    // While the birth waits on this device, the temporary name is the only one the child has;
    // afterwards the server's id counts. The value is used only with a blood group, and for that
    // case a temporary name was made above, so it isn't empty while waiting.
    const child = waits ? childId : birth.childPatientId;
    if (form.bloodGroup) await keepBloodGroup(child, form.bloodGroup);
    // Counts what was sent. birthBody leaves the list out when there are no doses, which gives 0
    // here.
    const doses = Array.isArray(body.birthVaccinations) ? body.birthVaccinations.length : 0;
    return { birth, form, groupId, waits, doses: buildBirthDoseOutcome(answer, doses) };
  } catch (error) {
    // Reworded first, then handed on with the desk and the action.
    throw withDeniedRight(explained(error), desk, 'create');
  }
}

/** The birth is registered by then: what fails here must not look as if that had failed. */
async function keepBloodGroup(childId: string, bloodGroup: string): Promise<void> {
  const { Toast } = await import('#ui/feedback/Toast');
  const failed = (why: string) =>
    Toast.warning(`The birth is registered, but the blood group could not be saved: ${why}`, READING_TIME);
  // Without an id there is no record to write to, so the update is not tried.
  if (!childId) return void failed('the baby has no patient record yet. Enter it there later.');
  await patientService.update(childId, { bloodGroup }).catch(error => {
    failed(apiErrorMessage(error, 'unknown error'));
  });
}

/**
 * The measurements that nicuFacts copies into an admission.
 */
const MEASURED = ['birthWeightGrams', 'apgar1', 'apgar5', 'gestationalAgeWeeks'] as const;

/** What this person has left as it was may have been corrected since: the newborn unit doses by the weight that it gets. */
async function withCorrections(birth: Birth, before: BirthForm, after: BirthForm): Promise<BirthForm> {
  // If the register can't be read, the values stay as they were when the form was opened.
  const now = await registryService
    .getBirth(birth._id)
    .then(formOfBirth)
    .catch(() => before);
  // Weight was 3200 when the form opened and still is, but the register now says 2900: 2900 goes
  // to the unit. Had this person typed 3100, that would stay.
  const left = MEASURED.filter(name => after[name] === before[name]);
  return { ...after, ...Object.fromEntries(left.map(name => [name, now[name]])) };
}

const SAVED = 'Birth record saved, but';

/** Saves what was changed of a registration, then what belongs to the child's own record and to the newborn unit. */
export async function changeBirth(
  birth: Birth,
  { before, after, delivery }: { before: BirthForm; after: BirthForm; delivery: Delivery },
): Promise<string | undefined> {
  const { desk, userId } = delivery;
  const facts = (form: BirthForm) => (birth.isStillbirth ? stillbirthFacts(form) : birthFacts(form, desk));
  // Both forms pass through the same conversion, so what makes no difference in the register is no
  // change: a first name with a space added at its end is trimmed to the same text.
  const changes = changedFacts(facts(before), facts(after));
  const update = birth.isStillbirth ? registryService.updateStillbirth : registryService.updateBirth;
  // Reasons for lateness go along only if the time of birth itself was changed to one that counts
  // as late.
  const late = !birth.isStillbirth && isLate(after, before) ? backDating(after, desk, userId) : {};
  const shown = {
    ...(accountOf(before.clinician) !== accountOf(after.clinician) && {
      attendingClinicianName: after.clinician?.name,
    }),
    ...(after.mother && { motherName: patientName(after.mother) }),
  };
  // Nothing is lost by skipping an empty change: late reasons need a new time of birth, which is a
  // change in itself.
  if (Object.keys(changes).length > 0) await update(birth._id, { ...changes, ...late }, shown);

  const child = birth.childPatientId;
  let bloodGroup: string | undefined;
  if (!birth.isStillbirth && after.bloodGroup !== before.bloodGroup) {
    // Thrown only after the facts above are saved, hence the wording. The newborn unit is then not
    // reached.
    if (!child)
      throw new ApiError(
        `${SAVED} the baby has no patient record yet, so the blood group could not be saved.`,
      );
    // An emptied field is sent as "Unknown", so that the old group does not stay on the child's
    // record.
    await patientService.update(child, { bloodGroup: after.bloodGroup || 'Unknown' }).catch(error => {
      const why = apiErrorMessage(error, 'unknown error');
      throw inOtherWords(error, `${SAVED} the blood group could not be saved: ${why}`);
    });
    ({ bloodGroup } = after);
  }
  // Only a tick that is new leads to an admission; taking the tick away sends nothing from here.
  if (after.admitToNicu && !before.admitToNicu) {
    if (!child)
      throw new ApiError(
        `${SAVED} the baby has no patient record yet, so NICU admission could not be created. Try again once it has synced.`,
      );
    const asked = admissionBody(await withCorrections(birth, before, after), birth);
    await registryService.admitToNicu(asked, { name: birth.name }).catch(error => {
      const why = apiErrorMessage(error, 'unknown error');
      // Counts as done: after a save that broke off late, the admission may exist already, and
      // saving again must not fail on it.
      if (/already has an active NICU admission/i.test(why)) return;
      throw inOtherWords(error, `${SAVED} NICU admission failed: ${why}`);
    });
  }
  // Reached only if none of the steps above threw.
  noteBirthChange(desk, birth._id);
  // Undefined if the blood group was not touched, an empty text if it was cleared.
  return bloodGroup;
}
