/*
 * Seeds one recruiting study with six candidates in screening, lets a doctor, a head nurse and a
 * coordinator work on them, and then looks for what went wrong. An act reads through the research
 * service, pauses, and presses with what it read before the pause, so somebody else may have
 * changed the record meanwhile. The mark that a press hands over is stored in a note, a document
 * key, a reason or the language of an answer. The promises find those marks again in the stored
 * records, or compare the facts kept with a press with what is stored.
 */
import type { Candidate } from '#areas/research/services/researchRecords';
import { CONSENT_CHECKLIST, NEXT_STAGE, STAGE_KEYS } from '#areas/research/services/researchRules';
import { researchService as research } from '#areas/research/services/researchService';
import { db } from '#core/offline/database';
import type { DayPart, Person } from '../dayPart';

const TRIAL = '5b1f1a52-0000-4000-a002-000000000000';
const FORM = 'form 1';
/**
 * The index is the last digit of the id, which works for 0 to 9 only: a tenth patient more would
 * make the id too long. The candidate ids in the morning are built in the same way.
 */
const PATIENTS = [0, 1, 2, 3, 4, 5].map(at => `5b1f1a52-0000-4000-a000-00000000000${at}`);

interface Kept {
  patientId: string;
  status: string;
  recordedAt: string;
  /** Holds the mark of whoever answered last. */
  language?: string;
}

/**
 * The document key holds the mark of the press that took the consent, and the reason that of the
 * press that withdrew it.
 */
interface KeptConsent {
  candidateId: string;
  status: string;
  documentKey?: string;
  withdrawReason?: string;
  withdrawalRecordedAt?: string;
}

/**
 * The notes of both lists hold marks. Times are compared as text further down, so they have to be
 * in one format that sorts by time.
 */
interface KeptCandidate {
  _id: string;
  patientId: string;
  notes: { note: string }[];
  history: { toStage: string; at: string; note?: string }[];
}

/**
 * The status is read before the pause and sent along with the new answer, so the service can tell
 * what the person knew. The same status is kept in the facts, because a yes may replace a no only
 * if whoever gave it had seen the no.
 */
async function answerContact({ pick, press, think }: Person, status: 'yes' | 'no') {
  const patient = pick(PATIENTS)!;
  const known = (await research.patientSummary(patient)).contactPreference.status;
  await think();
  await press(
    'contact',
    language => research.setContactPreference(patient, { status, language, source: 'chart' }, known),
    { patient, status, known },
  );
}

/**
 * Puts the stages of the board into one list, picks among those that fit, and reads the chosen
 * candidate by its id. Gives nothing if none fits, so callers have to test the result before they
 * use it.
 */
async function candidateOf({ pick }: Person, fits: (each: Candidate) => boolean = () => true) {
  const board = await research.board(TRIAL);
  const chosen = pick(STAGE_KEYS.flatMap(stage => board[stage]).filter(fits));
  return chosen && research.getCandidate(chosen._id);
}

export default {
  morning: ({ facilityId, people }) => ({
    'research-studies': [
      {
        _id: TRIAL,
        id: TRIAL,
        title: 'Walking after a stroke',
        protocolNumber: 'PNG-ST-09',
        facilityId,
        codePrefix: 'ST09',
        status: 'recruiting',
        studyType: 'interventional',
        documents: [],
        alertsEnabled: true,
        alertDepartments: [],
        criteriaVersions: [],
        consentForms: [{ id: FORM, version: '1', languages: ['English'], optionalItems: [] }],
        team: [{ userId: people.coordinator!.user.id, studyRole: 'coordinator' }],
      },
    ],
    'research-candidates': PATIENTS.map((patientId, at) => ({
      _id: `5b1f1a52-0000-4000-a003-00000000000${at}`,
      studyId: TRIAL,
      facilityId,
      patientId,
      studyCode: `ST09-010${at}`,
      stage: 'screening',
      withdrawn: false,
      source: 'cohort',
      answers: [],
      notes: [],
      history: [],
    })),
  }),

  acts: {
    'notes that somebody may be asked about studies': {
      by: 'doctor',
      act: person => answerContact(person, 'yes'),
    },
    'notes that somebody wants to hear of no study': {
      by: 'headnurse',
      act: person => answerContact(person, 'no'),
    },
    'moves a candidate on': {
      by: 'coordinator',
      often: 2,
      // Only stages that are a key of NEXT_STAGE are picked, which is what allows the lookup below
      // to go without a test.
      async act(person) {
        const candidate = await candidateOf(person, ({ stage }) => stage in NEXT_STAGE);
        if (!candidate) return;
        await person.think();
        // The target follows from the stage as read before the pause, not from the stage at the
        // time of the press.
        const to = NEXT_STAGE[candidate.stage]!;
        await person.press('stage', note => research.moveStage(candidate, to, '', note), { to });
      },
    },
    'takes a consent': {
      by: 'coordinator',
      often: 2,
      // Everybody starts in screening, so this does nothing until a candidate has been moved to
      // the contacted stage.
      async act(person) {
        const candidate = await candidateOf(person, ({ stage }) => stage === 'contacted');
        if (!candidate) return;
        await person.think();
        // The mark serves as document key. The checklist becomes an object with each key set to
        // true, so a new point on the list is ticked here without a change.
        await person.press('consent', documentKey =>
          research.recordConsent(candidate, {
            consentFormId: FORM,
            language: 'English',
            signatureMethod: 'paper',
            documentKey,
            checks: Object.fromEntries(CONSENT_CHECKLIST.map(({ key }) => [key, true as const])),
            items: { participate: true, recordAccess: true },
          }),
        );
      },
    },
    'notes that a participant withdraws': {
      by: 'coordinator',
      // The consent goes to the service as it was read before the pause, and the mark is the
      // reason for the withdrawal.
      async act({ pick, press, think }) {
        const { items } = await research.studyConsents(TRIAL);
        const consent = pick(items.filter(({ status }) => status === 'valid'));
        if (!consent) return;
        await think();
        await press('withdraw', reason => research.withdrawConsent(consent, reason));
      },
    },
    'looks up who a candidate is, and notes the call': {
      by: 'coordinator',
      async act(person) {
        const candidate = await candidateOf(person);
        if (!candidate) return;
        // The answer is not used, and a failure is dropped, so that the note is written either
        // way.
        await research.identity(candidate._id, 'To call').catch(() => {});
        await person.think();
        await person.press('note', note => research.addNote(candidate, note));
      },
    },
  },

  promises: {
    'a "no" to research contact is taken back only by who knew of it': {
      // A stored yes breaks the promise if a no was confirmed for that patient and no yes was
      // pressed by somebody who knew of a no. The order of the answers is not looked at.
      async broken({ records, deeds }) {
        const answers = deeds('contact');
        return (await records<Kept>('research-contact-preferences'))
          .filter(({ patientId, status }) => {
            const own = answers.filter(({ facts }) => facts.patient === patientId);
            // A no counts only if its sender was told that it was done.
            const saidNo = own.some(({ facts, told }) => facts.status === 'no' && told === 'done');
            return (
              status === 'yes' &&
              saidNo &&
              !own.some(({ facts }) => facts.status === 'yes' && facts.known === 'no')
            );
          })
          .map(({ patientId, language }) => `${patientId} said no, and ${language} made it a yes`);
      },
    },
    'nobody is called after a no': {
      async broken({ records }) {
        const said = await records<Kept>('research-contact-preferences');
        return (await records<KeptCandidate>('research-candidates')).flatMap(({ patientId, history }) => {
          // Looks at the answer as it is stored now, so a no that was taken back since does not
          // count. Without a no there are no calls to report, and a call at the very same time
          // passes.
          const no = said.find(each => each.patientId === patientId && each.status === 'no');
          const calls = history.filter(
            ({ toStage, at }) => toStage === 'contacted' && no && at > no.recordedAt,
          );
          return calls.map(
            ({ at }) => `${patientId} was called at ${at}, and had said no at ${no?.recordedAt}`,
          );
        });
      },
    },
    'a consent is there once, and whoever withdraws goes no further': {
      async broken({ records, deeds, once }) {
        const consents = await records<KeptConsent>('research-consents');
        const held = await records<KeptCandidate>('research-candidates');
        // The list is searched for repeats below. With candidates a, b, a, only the last one has
        // an earlier place (0 is less than 2), so a pair is reported once.
        const valid = consents.filter(({ status }) => status === 'valid').map(each => each.candidateId);
        return [
          ...once(
            deeds('consent'),
            consents.map(({ documentKey }) => documentKey),
          ),
          ...once(
            deeds('withdraw'),
            consents.map(({ withdrawReason }) => withdrawReason),
          ),
          ...valid.filter((id, at) => valid.indexOf(id) < at).map(id => `${id} has two valid consents`),
          ...consents.flatMap(({ candidateId, withdrawalRecordedAt: since }) => {
            const candidate = held.find(({ _id }) => _id === candidateId);
            // Every step after the withdrawal is a breach, whatever its stage. A consent without a
            // withdrawal time gives none.
            const later = candidate?.history.filter(({ at }) => since && at > since) ?? [];
            return later.map(({ toStage }) => `${candidateId} had withdrawn, and went to ${toStage}`);
          }),
        ];
      },
    },
    'each step and note of a candidate is there once': {
      // The notes of all candidates go into one list for each kind of deed, so this looks for the
      // mark and not for whose record it is on.
      async broken({ records, deeds, once }) {
        const held = await records<KeptCandidate>('research-candidates');
        return [
          ...once(
            deeds('stage'),
            held.flatMap(({ history }) => history.map(({ note }) => note)),
          ),
          ...once(
            deeds('note'),
            held.flatMap(({ notes }) => notes.map(({ note }) => note)),
          ),
        ];
      },
    },
    'no name stays on the device of the research unit': {
      on: 'coordinator',
      // Searches the tables of the offline database and the values in local storage as one JSON
      // text, so a name is found however deep it lies in a record.
      async broken({ records }) {
        const tables = await Promise.all(db.tables.map(table => table.toArray()));
        const kept = JSON.stringify([
          tables,
          Array.from({ length: localStorage.length }, (_, at) => localStorage.getItem(localStorage.key(at)!)),
        ]);
        const people = await records<{ fullName?: string }>('patients');
        // An empty name has to be left out, because every text includes the empty text.
        return people.flatMap(({ fullName }) =>
          fullName && kept.includes(fullName) ? [`${fullName} is there`] : [],
        );
      },
    },
  },
} satisfies DayPart;
