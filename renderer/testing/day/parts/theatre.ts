/*
 * Seeds two theatres with an operation under way in each, lets a doctor and a nurse work on them,
 * and then checks the stored records. The acts go through `operatingTheatresService`; the promises
 * mostly read the collections directly and return one sentence for each breach, so an empty list
 * means the promise held. The text that `press` hands to a callback is stored in the record, and
 * `once` later compares those texts with the `deeds` of the same name. A deed's name must
 * therefore be spelled alike in the act and in its promise.
 */
import { patientService } from '#areas/patients/services/patientService';
import { joinLists } from '#areas/theatre/services/joinLists';
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { idOf } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

/**
 * The fields of a `theatre-bookings` record that the promises read. `scheduledStart` has to be a
 * date that `Date.parse` understands, as the overlap check does arithmetic on it.
 */
interface Operation {
  _id: string;
  patientId: string;
  theatreId: string;
  status: string;
  scheduledStart: string;
  durationMinutes: number;
}

/**
 * The fields of an encounter that tell whether and how a patient left. The last two are optional,
 * so a stay that is still open fits as well.
 */
interface Left {
  patientId: string;
  status: string;
  dischargeOutcome?: string;
  endedAt?: string;
}

const MINUTE = 60_000;
/**
 * The index becomes the last digit of the id, which keeps the ids well formed for 0 to 9 only.
 */
const THEATRES = [0, 1].map(at => `7ea70000-0000-4000-b000-00000000000${at}`);

/**
 * Taken off the service and called without it, so neither function may rely on `this`.
 */
const { getBookings, getAnaesthesiaByBooking } = operatingTheatresService;
/**
 * Asks the service again at each call, because another act may have ended the operation since the
 * last look.
 */
const running = async () => (await getBookings()).filter(({ status }) => status === 'in_progress');

/** Of all operations that hold a theatre, those that `clash` with an earlier one. */
const clashing = (operations: readonly Operation[], clash: (a: Operation, b: Operation) => boolean) =>
  operations
    .filter((each, at) => operations.slice(0, at).some(other => clash(each, other)))
    .map(({ _id }) => `operation ${_id} is at the same time as another one`);

export default {
  morning: ({ facilityId, people }) => ({
    'operating-theatres': THEATRES.map((_id, at) => ({
      _id,
      id: _id,
      name: `Theatre ${at + 1}`,
      category: 'general',
      status: 'active',
      facilityId,
      bufferMinutes: 30,
      dailyAvailableMinutes: 480,
    })),
    // Both are under way when the day begins.
    'theatre-bookings': THEATRES.map((theatreId, at) => ({
      _id: `7ea70000-0000-4000-c000-00000000000${at}`,
      theatreId,
      facilityId,
      status: 'in_progress',
      patientId: `5b1f1a52-0000-4000-a000-00000000000${at}`,
      procedureNameSnapshot: 'Hernia repair, left',
      scheduledStart: new Date().toISOString(),
      actualStartTime: new Date().toISOString(),
      durationMinutes: 60,
      surgeonId: people.doctor!.user.id,
      nursingStaff: [],
      assistingSurgeons: [],
    })),
  }),

  acts: {
    'books an operation': {
      by: 'doctor',
      often: 2,
      // Nothing here looks for a free slot. Two bookings made at 10:00 and 10:20, both for one
      // hour ahead in the same theatre, would cover 11:00–12:00 and 11:20–12:20, which is the
      // overlap that the promise about one operation at a time looks for.
      async act({ pick, press, dice, think }) {
        const patientId = idOf(pick((await patientService.getAll({ limit: 100 })).rows));
        const theatreId = dice.pick(THEATRES);
        if (!patientId) return;
        await think();
        // Counted from after the pause, so the start lies one to four full hours ahead of the
        // moment of booking.
        const scheduledStart = new Date(Date.now() + dice.pick([1, 2, 3, 4]) * 60 * MINUTE).toISOString();
        await press('book a theatre', notes =>
          operatingTheatresService.createBooking({
            theatreId,
            patientId,
            scheduledStart,
            notes,
            durationMinutes: 60,
            procedureNameSnapshot: 'Hernia repair, left',
          }),
        );
      },
    },
    'begins an operation, or ends one': {
      by: 'doctor',
      often: 2,
      async act({ pick, press, think, dice }) {
        const booking = pick(
          (await getBookings()).filter(({ status }) =>
            ['scheduled', 'confirmed', 'in_progress'].includes(status),
          ),
        );
        // Only an operation under way rolls the dice. Leaving some of them open keeps patients in
        // theatre for the acts that count swabs and give medicines, which do nothing when no
        // operation is running.
        if (!booking || (booking.status === 'in_progress' && dice.chance(0.6))) return;
        await think();
        // One step per turn: `scheduled` becomes `confirmed`, `confirmed` becomes `in_progress`,
        // and `in_progress`, which has no entry, falls through to `completed`. A new status in the
        // filter above needs an entry here, or it would jump straight to `completed`.
        const next = { scheduled: 'confirmed', confirmed: 'in_progress' }[booking.status] ?? 'completed';
        // The outcome and the bed choice go along only with the last step; the earlier steps send
        // the status alone.
        const end = next === 'completed' ? { outcome: 'successful', keepSameBed: true } : {};
        await press(next, () =>
          operatingTheatresService.updateBookingStatus(booking._id, { status: next, ...end }, booking),
        );
      },
    },
    'misses a swab': {
      by: 'nurse',
      often: 2,
      async act({ pick, press }) {
        const booking = pick(await running());
        if (!booking) return;
        // The numbers have to disagree for this to be a miss: 30 at first and 0 added, but 29 at
        // the end. `discrepancy` carries the text by which the promise finds this count again.
        await press('miss a swab', discrepancy =>
          operatingTheatresService.recordCount(booking._id, {
            phase: 'additional',
            countType: 'swab',
            initialCount: 30,
            addedCount: 0,
            finalCount: 29,
            isCorrect: false,
            discrepancy,
            recordedAt: new Date().toISOString(),
          }),
        );
      },
    },
    ...Object.fromEntries(
      ['doctor', 'nurse'].map(by => [
        `writes down what the ${by} gave in theatre`,
        {
          by,
          often: 3,
          async act({ pick, press, think }) {
            const booking = pick(await running());
            if (!booking) return;
            // Read before the pause, so `before` is what this person saw on opening the record.
            // The doctor and the nurse both have this act and can be writing to the same
            // operation, so the stored list may have grown by the time of the press.
            const record = await getAnaesthesiaByBooking(booking._id);
            const before = record?.agents ?? [];
            await think();
            await press('give in theatre', async drug => {
              const dose = { drug, dose: '1 g', route: 'IV', time: '10:00' };
              const after = [...before, dose];
              // Without a record `before` is empty, so the new record starts with this one dose.
              if (!record)
                return operatingTheatresService.createAnaesthesiaRecord(booking._id, { agents: after });
              // Fetches the list as it is now, not the one in `record`. If `before` is [A] and
              // this dose is B, `after` is [A, B], while a colleague's C may already have made the
              // stored list [A, C]; `joinLists` receives all three views.
              const read = async () => (await getAnaesthesiaByBooking(booking._id))?.agents ?? [];
              return operatingTheatresService.updateAnaesthesiaRecord(
                booking._id,
                await joinLists('agents', { before, after }, read),
                { recordId: record._id, lists: { agents: before } },
              );
            });
          },
        } satisfies NonNullable<DayPart['acts']>[string],
      ]),
    ),
  },

  promises: {
    'nobody in theatre is discharged without a word to those who operate': {
      async broken({ records }) {
        const stays = await records<Left>('encounters');
        const told = (await records<{ title: string; patientId: string }>('notifications'))
          .filter(({ title }) => title === 'Discharged during an operation')
          .map(({ patientId }) => patientId);
        const operations = await records<Operation & { surgeonId?: string; actualStartTime?: string }>(
          'theatre-bookings',
        );
        // Times are compared as text, which works for ISO strings of one format. With a start at
        // 10:00, a stay that ended at 09:00 is an earlier visit and does not count, while one that
        // ended at 10:30 does. A missing `endedAt` becomes the empty string and never counts, and
        // patients who died are left out.
        return operations
          .filter(({ status, surgeonId }) => status === 'in_progress' && surgeonId)
          .filter(({ patientId, actualStartTime = '' }) =>
            stays.some(
              each =>
                each.patientId === patientId &&
                each.status === 'discharged' &&
                each.dischargeOutcome !== 'died' &&
                (each.endedAt ?? '') > actualStartTime,
            ),
          )
          .filter(({ patientId }) => !told.includes(patientId))
          .map(({ patientId }) => `${patientId} was discharged from the table, and nobody heard of it`);
      },
    },
    'the record of whoever lies in theatre says so': {
      on: 'doctor',
      async broken({ records }) {
        const operated = (await records<Operation>('theatre-bookings')).filter(
          ({ status }) => status === 'in_progress',
        );
        // Goes through the patient service instead of `records`, because `away` is checked as the
        // doctor gets to see it.
        const people = await Promise.all(operated.map(({ patientId }) => patientService.getById(patientId)));
        return people
          .filter(({ away }) => !away.startsWith('Theatre'))
          .map(({ _id }) => `the record of ${_id} does not say that they are in theatre`);
      },
    },
    'a theatre has one operation at a time, and nobody lies in two': {
      async broken({ records }) {
        // A completed operation no longer holds its theatre or its patient, so it drops out here.
        const held = (await records<Operation>('theatre-bookings')).filter(({ status }) =>
          ['scheduled', 'confirmed', 'in_progress'].includes(status),
        );
        const startOf = (each: Operation) => Date.parse(each.scheduledStart);
        // Two spans overlap when each starts before the other ends. The comparison is strict, so
        // 10:00–11:00 and 11:00–12:00 may follow one another, whereas 10:30–11:30 clashes with
        // both.
        const isOneTime = (a: Operation, b: Operation) =>
          startOf(a) < startOf(b) + b.durationMinutes * MINUTE &&
          startOf(b) < startOf(a) + a.durationMinutes * MINUTE;
        const isOnePlace = (a: Operation, b: Operation) =>
          a.theatreId === b.theatreId || a.patientId === b.patientId;
        // Operations under way are compared a second time without regard to the clock: one planned
        // for 08:00–09:00 that still runs at 10:00 keeps its theatre occupied. A pair that is
        // under way and also overlaps on paper is reported by both checks.
        return [
          ...clashing(held, (a, b) => isOnePlace(a, b) && isOneTime(a, b)),
          ...clashing(
            held.filter(({ status }) => status === 'in_progress'),
            isOnePlace,
          ),
        ];
      },
    },
    'a swab that was missed is on record once': {
      async broken({ records, deeds, once }) {
        const counts = await records('theatre-counts');
        return once(
          deeds('miss a swab'),
          counts.map(({ discrepancy }) => discrepancy),
        );
      },
    },
    'each medicine that was given in theatre is on record once, whoever wrote beside it': {
      async broken({ records, deeds, once }) {
        // Doses are gathered from all records into one list, so a dose that was lost and a dose
        // that was written twice both show up against the deeds.
        const agents = (await records<{ agents?: { drug: string }[] }>('theatre-anaesthesia')).flatMap(
          each => each.agents ?? [],
        );
        return once(
          deeds('give in theatre'),
          agents.map(({ drug }) => drug),
        );
      },
    },
  },
} satisfies DayPart;
