/*
 * Lets simulated staff register deaths, move and release bodies and carry autopsies through their
 * statuses, then looks in the stored records for contradictions. The acts share no variables; they
 * meet in the data, since each reads the current state through a service, picks a target, usually
 * waits in think and then acts through press. That wait lets somebody else change the target
 * first. Press hands its callback a mark, which several acts store in a text such as the cause of
 * death or the receiver of the body. The promises find the deed again by that text and return one
 * sentence for each contradiction.
 */
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { patientService } from '#areas/patients/services/patientService';
import { releaseBody } from '#areas/registries/services/bodyRelease';
import { completeDeceasedCleanup } from '#areas/registries/services/deathFollowUps';
import { isUnregistered } from '#areas/registries/services/deathRules';
import { morgueBayService } from '#areas/registries/services/morgueBayService';
import { postmortemService } from '#areas/registries/services/postmortemService';
import { registryService } from '#areas/registries/services/registryService';
import { idOf, isRecord } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

/**
 * Fewer bays than the five people in names, so later registrations can find none free and bays are
 * contended for.
 */
const BAYS = 3;
const names = ['Ada', 'Ben', 'Cleo', 'Dan', 'Eva'];
/**
 * Takes a single digit: eleven zeros and one index fill the last group of twelve. An index of 10
 * would make the id one character too long.
 */
const deadId = (at: number) => `5b1f1a52-0000-4000-b000-00000000000${at}`;

/**
 * The optional fields carry meaning: a missing morgueBayId can be a finding for the promise about
 * bays, and without releasedAt an autopsy cannot have lost its body.
 */
interface Death {
  _id: string;
  deceasedId: string;
  causeOfDeath: string;
  bodyStatus: string;
  releasedAt?: string;
  releasedTo?: string;
  morgueBayId?: string;
  certificateStatus?: string;
}
interface Autopsy {
  deathRecordId: string;
  status: string;
  reviewedAt?: string;
  cancelledAt?: string;
  requestedAt: string;
  caseNumber: string;
}

/**
 * Asks anew at each call, but the answer is a snapshot. Two people who ask before either has acted
 * can pick the same bay.
 */
const freeBays = async () => (await morgueBayService.getAll()).filter(({ status }) => status === 'available');
/** Of a death that waits to be sent, screens offer nothing further. */
const register = async () =>
  (await registryService.fetchAllDeathRecords()).rows.filter(death => !isUnregistered(death));
const cases = async () => (await postmortemService.getAll({ limit: 100 })).rows;

/**
 * Both registering acts run this, so two people may choose the same patient. The mark becomes the
 * cause of death, by which two promises later recognise the record.
 */
async function registerOne({ pick, press, think }: Person) {
  // Of those alone who are in nobody else's hands: the living have work to do.
  const { rows } = await patientService.getAll({ limit: 100 });
  // The patient is required and the bay is not: with no bay free, morgueBayId is left out of the
  // request altogether and the death is registered all the same.
  const [patient, bay] = [pick(rows.filter(({ lastName }) => lastName === 'Dying')), pick(await freeBays())];
  if (!patient) return;
  await think();
  // Built after the wait, so the date is that of the registration. The same object goes into the
  // cleanup below, which keeps date, place and certifier equal in both calls.
  const details = { dateOfDeath: new Date().toISOString(), placeOfDeath: 'Facility', certifiedBy: 'Okuk' };
  const made = await press(
    'register a death',
    causeOfDeath =>
      registryService.createDeath({
        deceasedId: idOf(patient),
        causeOfDeath,
        ...details,
        ...(bay && { morgueBayId: bay._id }),
      }),
    { patient: patient.firstName, bay: bay?.bayNumber },
  );
  // The cleanup follows only a truthy answer from press; otherwise the patient is left as they
  // were.
  if (made) await completeDeceasedCleanup(idOf(patient), { ...details, causeOfDeath: 'Sepsis' });
}

/**
 * Common path of the four acts that move an existing autopsy on. The status is checked before the
 * wait, and take gets the case as it was read then, so by the time of the press it may already be
 * reviewed or cancelled by another person.
 */
async function step(
  { pick, press, think }: Person,
  what: string,
  statuses: readonly string[],
  take: (found: Awaited<ReturnType<typeof cases>>[number], mark: string) => Promise<unknown>,
) {
  const found = pick((await cases()).filter(({ status }) => statuses.includes(status)));
  if (!found) return;
  await think();
  await press(what, mark => take(found, mark), { case: found.caseNumber });
}

/**
 * Includes completed, so cancelling and reviewing can compete for the same case.
 */
const PRE_REVIEW = ['pending', 'assigned', 'in_progress', 'completed'];

export default {
  // The keys name the collections that are filled. The last name Dying is what registerOne filters
  // by, so changing it here alone would leave nobody to register. For index 0 this gives Ada with
  // MRN900000, and bay0 shown as Bay 0.
  morning: ({ facilityId }) => ({
    patients: names.map((firstName, at) => ({
      _id: deadId(at),
      id: deadId(at),
      firstName,
      lastName: 'Dying',
      fullName: `${firstName} Dying`,
      mrn: `MRN90000${at}`,
      facilityId,
      currentFacilityIds: [facilityId],
      dateOfBirth: '1940-04-02',
      gender: 'female',
      allergies: [],
    })),
    'morgue-bays': Array.from({ length: BAYS }, (_, at) => ({
      _id: `bay${at}`,
      id: `bay${at}`,
      bayNumber: `Bay ${at}`,
      status: 'available',
      facilityId,
    })),
  }),

  acts: {
    'registers a death': { by: 'headnurse', act: registerOne },
    'registers a death at the desk': { by: 'superadmin', often: 2, act: registerOne },
    'takes one person for another, and takes the death back': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const stay = pick(await inpatientAdmissionsService.getActive());
        if (!stay) return;
        // The answer is not looked at, so taking the death back is tried even when this one is
        // falsy. The wait in between leaves others time to act on the death first.
        await press('record a death', dischargeSummary =>
          inpatientAdmissionsService.discharge(stay._id, { dischargeSummary, dischargeOutcome: 'died' }),
        );
        await think();
        await press('take the death back', () => registryService.takeBackDeath(stay.patientId));
      },
    },
    'puts a body into another bay': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const [death, bay] = [
          pick((await register()).filter(each => !each.isReleased)),
          pick(await freeBays()),
        ];
        if (!death || !bay) return;
        await think();
        // The promise about bays reads isThere from these facts. It starts as false and is set on
        // this same object once the answer is known, so the object must not be replaced by a copy.
        const facts = { death: death._id, bay: bay.bayNumber, isThere: false };
        const answer = await press('place a body', () => morgueBayService.assignBay(death, bay), facts);
        // What waits may come too late, and its author hears of it.
        facts.isThere = isRecord(answer) && !answer._offlineQueued;
      },
    },
    'releases a body': {
      by: 'superadmin',
      often: 3,
      async act({ pick, press, think, dice }) {
        const death = pick((await register()).filter(each => !each.isReleased));
        if (!death) return;
        await think();
        // Drawn before the press, so the choice is fixed by the time the callback runs. The mark
        // goes in as the receiver and is looked for in releasedTo afterwards.
        const isBlind = dice.chance(0.5);
        await press('release a body', to => releaseBody(death, { to, isBlind }), { death: death._id });
      },
    },
    'orders an autopsy': {
      by: 'superadmin',
      often: 2,
      async act({ pick, press, think, colleague }) {
        // Stricter than the filter for releases: a death marked as issued gets no autopsy here
        // either.
        const death = pick((await register()).filter(each => !each.isReleased && !each.isIssued));
        if (!death) return;
        await think();
        const assignedDoctorId = colleague('doctor').id;
        await press('order an autopsy', reason =>
          postmortemService.create({
            deathRecordId: death._id,
            priority: 'routine',
            assignedDoctorId,
            reason,
          }),
        );
      },
    },
    'examines a body': {
      by: 'doctor',
      often: 2,
      act: person =>
        step(person, 'examine a body', ['assigned', 'in_progress'], ({ _id }, summary) =>
          postmortemService.saveExamination(_id, {
            examinerInfo: { examinationDate: '2026-01-02' },
            findings: { summary },
            primaryCauseOfDeath: 'Embolism',
            mannerOfDeath: 'Natural',
          }),
        ),
    },
    'submits an autopsy': {
      by: 'doctor',
      act: person =>
        step(person, 'submit an autopsy', ['in_progress'], (found, mark) =>
          postmortemService.submit(found, `data:image/png;${mark}`),
        ),
    },
    'reviews an autopsy': {
      by: 'superadmin',
      act: person =>
        step(person, 'review an autopsy', ['completed'], (found, adminNotes) =>
          postmortemService.review(found, { adminNotes, attachToPatientProfile: false }),
        ),
    },
    'cancels an autopsy': {
      by: 'superadmin',
      act: person =>
        step(person, 'cancel an autopsy', PRE_REVIEW, (found, reason) =>
          postmortemService.cancel(found, reason),
        ),
    },
  },

  promises: {
    'who is alive again has a place': {
      async broken({ records }) {
        const patients = await records<{ _id: string; isDeceased?: boolean }>('patients');
        // A patient without the isDeceased field counts as alive. Taking a death back therefore
        // has to clear the outcome of the stay as well, or the patient is reported.
        const alive = new Set(patients.filter(each => !each.isDeceased).map(({ _id }) => _id));
        const stays = await records<{ patientId: string; dischargeOutcome?: string }>('encounters');
        return stays
          .filter(each => each.dischargeOutcome === 'died' && alive.has(each.patientId))
          .map(({ patientId }) => `${patientId} lives, and has died in a ward`);
      },
    },
    'a death has one record, and a bay one body': {
      async broken({ records, deeds, once }) {
        const deaths = await records<Death>('deaths');
        // Released bodies are left out, so a bay may be used again after a release without being
        // reported.
        const held = deaths.filter(({ bodyStatus }) => bodyStatus !== 'Released');
        // Returns each repetition after the first and skips missing values: b, b, undefined, b
        // gives b twice, hence two sentences.
        const twice = (values: (string | undefined)[]) =>
          values.filter((value, at) => value && values.indexOf(value) < at);
        return [
          ...twice(deaths.map(({ deceasedId }) => deceasedId)).map(id => `${id} has died twice`),
          ...twice(held.map(({ morgueBayId }) => morgueBayId)).map(id => `two bodies lie in ${id}`),
          ...once(
            deeds('register a death'),
            deaths.map(({ causeOfDeath }) => causeOfDeath),
          ),
        ];
      },
    },
    'whoever was put into a bay lies there until they are released': {
      async broken({ records, deeds }) {
        const deaths = await records<Death>('deaths');
        // Collects the deaths that must have a bay. A registration knows no record id, so its
        // record is found by the mark in causeOfDeath. The false and undefined entries that the
        // conditions leave in the set match no _id.
        const placed = new Set([
          ...deeds('place a body').map(({ told, facts }) => told === 'done' && facts.isThere && facts.death),
          ...deeds('register a death').map(
            ({ told, facts, mark }) =>
              told === 'done' && facts.bay && deaths.find(({ causeOfDeath }) => causeOfDeath === mark)?._id,
          ),
        ]);
        // Asks for some bay, not for the one that was chosen, because a later move may rightly
        // have changed it.
        return deaths
          .filter(each => each.bodyStatus !== 'Released' && !each.morgueBayId && placed.has(each._id))
          .map(({ _id }) => `nobody knows where the body of ${_id} is`);
      },
    },
    'no body leaves while an autopsy needs it': {
      async broken({ records, deeds, once }) {
        const deaths = await records<Death>('deaths');
        const autopsies = await records<Autopsy>('postmortems');
        // Times are compared as text, which needs one common ISO form. Requested at 10:00 and
        // reviewed at 12:00, a release at 11:00 is reported and one at 13:00 is not. While there
        // is neither review nor cancellation, any release after the request counts.
        const early = autopsies.filter(({ deathRecordId, requestedAt, reviewedAt, cancelledAt }) => {
          // An autopsy whose death is not found gets no releasedAt and is passed over here.
          const { releasedAt } = deaths.find(({ _id }) => _id === deathRecordId) ?? {};
          const end = reviewedAt ?? cancelledAt;
          return releasedAt && releasedAt > requestedAt && (!end || releasedAt < end);
        });
        return [
          ...early.map(({ caseNumber }) => `${caseNumber} has lost its body`),
          ...once(
            deeds('release a body'),
            deaths.map(({ releasedTo }) => releasedTo),
          ),
        ];
      },
    },
  },
} satisfies DayPart;
