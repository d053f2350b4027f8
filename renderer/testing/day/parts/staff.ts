/*
 * Adds nurses during the day, changes, burdens and removes them, and then tests that staff
 * records, accounts, beds and tasks still agree. The acts on existing people choose from newcomers
 * only, told by the ending of their address, so they do nothing until somebody has been added. An
 * admin may remove a person or change their role while the head nurse gives them beds or tasks,
 * and the promises look for what such meetings leave behind. Facts name people by staff id.
 */
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { endCover } from '#areas/staff/services/workAtHand';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import type { DayPart, Person } from '../dayPart';

const WARD = '5b1f1a52-0000-4000-8000-000000000001';
/** Beds of that ward, which others fill and empty meanwhile. */
const BEDS = [1, 5].map(at => `5b1f1a52-0000-4000-9000-00000000000${at}`);
/**
 * A new nurse's address is the mark followed by this ending. It tells newcomers from other staff,
 * and cutting it off gives the mark back.
 */
const AT = '@staff.example';

/**
 * Beds are tied to the staff id, while tasks and the account are tied to the user id. Mixing them
 * up would make the promises find nothing.
 */
interface Colleague {
  _id: string;
  userId: string;
  email?: string;
  role: string;
  isActive?: boolean;
}
interface Account {
  _id: string;
  email?: string;
  isActive?: boolean;
}
interface Cover {
  nurseId: string;
  bedIds: string[];
  endedAt?: string;
}
interface Task {
  assigneeId?: string | null;
  status: string;
}

/** Somebody who began today: nobody else's work hangs on them. */
async function newcomers(): Promise<StaffMember[]> {
  // Reads the first hundred staff only. People without a user id are left out, because a task
  // could not be given to them.
  const { rows } = await staffService.getPage({ page: 1, limit: 100 });
  return rows.filter(({ email, userId }) => email.endsWith(AT) && userId);
}

/**
 * The person may already be gone after the pause. The staff id in the facts lets a promise test
 * whether a confirmed removal has held.
 */
async function remove({ pick, press, think }: Person) {
  const person = pick(await newcomers());
  if (!person) return;
  await think();
  await press('remove', () => staffService.delete(person._id), { who: person._id });
}

export default {
  acts: {
    'adds a nurse': {
      by: 'admin',
      often: 3,
      // The mark is used for last name, licence and address alike, but the promise reads it from
      // the address, which both the staff record and the account have.
      async act({ press }) {
        await press('add nurse', mark =>
          staffService.create({
            firstName: 'New',
            lastName: mark,
            email: `${mark}${AT}`,
            phone: '+675 1',
            role: 'Nurse',
            password: 'kT7mRw$9pXe4h?',
            licenseNumber: mark,
            licenseExpiryDate: '2099-01-01',
          }),
        );
      },
    },
    'removes a nurse': { by: 'admin', act: remove },
    'makes a nurse a receptionist, or back': {
      by: 'admin',
      async act({ pick, press, think }) {
        const person = pick(await newcomers());
        if (!person) return;
        await think();
        // Worked out from the role as read before the pause, so two people doing this at once may
        // both ask for the same role.
        const role = person.role === 'Nurse' ? 'Receptionist' : 'Nurse';
        await press('change role', () => staffService.update(person._id, { role }), {
          who: person._id,
          role,
        });
      },
    },
    'gives a new nurse a bed': {
      by: 'headnurse',
      often: 3,
      async act({ pick, press, think }) {
        // The person is a nurse when chosen, but may have been removed or become a receptionist by
        // the time of the press.
        const person = pick((await newcomers()).filter(({ role }) => role === 'Nurse'));
        const bed = pick(BEDS);
        if (!person || !bed) return;
        await think();
        // The shift is read after the pause, so that the bed is given for the shift running at the
        // press.
        const given = { nurseId: person._id, wardId: WARD, bedIds: [bed], ...getCurrentShift() };
        await press('give bed', () => nurseWardAssignmentService.assign(given), { who: person._id, bed });
      },
    },
    'gives a new nurse a task': {
      by: 'headnurse',
      // Tasks go to the user id, unlike beds. Newcomers of either role can be given one.
      async act({ pick, press, think }) {
        const person = pick(await newcomers());
        if (!person) return;
        await think();
        await press('give task', title =>
          clinicalTasksService.create({ title, assignedToId: person.userId }),
        );
      },
    },
    'ends the shift of a nurse': {
      by: 'headnurse',
      often: 2,
      async act({ pick, press, think }) {
        const people = (await newcomers()).filter(({ role }) => role === 'Nurse');
        // Both picks are from the same list and may hit the same person, as they must when there
        // is only one nurse. Then there is no handover.
        const [person, taker] = [pick(people), pick(people)];
        if (!person || !taker || person === taker) return;
        // The beds are read before the pause, and these very beds are handed over and kept in the
        // facts, whatever was given to the nurse since.
        const { bedIds } = await nurseWardAssignmentService.getMyShift(person._id);
        if (bedIds.length === 0) return;
        await think();
        await press('end shift', () => endCover(person, bedIds, taker._id), {
          from: person._id,
          to: taker._id,
          bedIds,
        });
      },
    },
  },

  promises: {
    'a new colleague is there once, with one account': {
      async broken({ records, deeds, once }) {
        const [staff, accounts] = await Promise.all([
          records<Colleague>('staff'),
          records<Account>('accounts'),
        ]);
        const marks = (rows: readonly { email?: string }[]) =>
          rows.flatMap(({ email }) => (email?.endsWith(AT) ? [email.slice(0, -AT.length)] : []));
        const added = deeds('add nurse');
        // Staff and accounts are tested apart, so a nurse whose record was stored without an
        // account is noticed, too.
        return [...once(added, marks(staff)), ...once(added, marks(accounts))];
      },
    },
    'whoever works here can sign in, and whoever has left cannot': {
      async broken({ records, deeds }) {
        const [staff, accounts] = await Promise.all([
          records<Colleague>('staff'),
          records<Account>('accounts'),
        ]);
        const removed = deeds('remove').filter(({ told }) => told === 'done');
        return staff
          .filter(({ email }) => email?.endsWith(AT))
          .flatMap(({ _id, userId, isActive }) => {
            // A missing account reads as undefined and so differs from a staff record that is
            // active or inactive.
            const account = accounts.find(each => each._id === userId);
            // Only a removal that was confirmed counts; one that failed may leave the person at
            // work.
            const isGone = removed.some(({ facts }) => facts.who === _id);
            return [
              ...(account?.isActive === isActive ? [] : [`${_id} is ${isActive}, the account is not`]),
              ...(isGone && isActive ? [`${_id} was removed and still works here`] : []),
            ];
          });
      },
    },
    'nobody who has left has beds or tasks, and only nurses have beds': {
      async broken({ records }) {
        const [staff, covers, tasks] = await Promise.all([
          records<Colleague>('staff'),
          records<Cover>('nurse-ward-assignments'),
          records<Task>('clinical-tasks'),
        ]);
        return staff
          .filter(({ email }) => email?.endsWith(AT))
          .flatMap(({ _id, userId, isActive, role }) => {
            // Covers that have ended no longer matter, and of the tasks only pending ones do. A
            // nurse who left must have neither, and a receptionist who still works here may have
            // tasks but no beds.
            const beds = covers.filter(each => !each.endedAt && each.nurseId === _id);
            const open = tasks.filter(each => each.assigneeId === userId && each.status === 'pending');
            return [
              ...(beds.length > 0 && (!isActive || role !== 'Nurse')
                ? [`${_id} (${role}, ${isActive}) has ${beds.flatMap(({ bedIds }) => bedIds)}`]
                : []),
              ...(open.length > 0 && !isActive ? [`${_id} has left and has ${open.length} tasks`] : []),
            ];
          });
      },
    },
    'beds that were handed over have their new nurse': {
      async broken({ records, deeds }) {
        const [staff, covers] = await Promise.all([
          records<Colleague>('staff'),
          records<Cover>('nurse-ward-assignments'),
        ]);
        const ended = deeds('end shift');
        // Role changes count even if they were not confirmed, since they may have taken effect all
        // the same.
        const changed = new Set(deeds('change role').map(({ facts }) => facts.who));
        // Leaves out handovers after which the beds can be missing for another reason: the new
        // nurse handed over beds as well, had a role change, or no longer works here.
        return ended
          .filter(({ told }) => told === 'done')
          .filter(({ facts }) => !ended.some(other => other.facts.from === facts.to))
          .filter(({ facts }) => !changed.has(facts.to))
          .filter(({ facts }) => staff.find(({ _id }) => _id === facts.to)?.isActive)
          .flatMap(({ mark, facts }) => {
            const held = covers.filter(each => !each.endedAt && each.nurseId === facts.to);
            const beds = held.flatMap(({ bedIds }) => bedIds);
            // If beds a and b were handed over and the new nurse holds only b in running covers, a
            // is left and gets reported.
            const left = (facts.bedIds as string[]).filter(id => !beds.includes(id));
            return left.length > 0 ? [`${mark}: ${left} of ${facts.from} went to nobody`] : [];
          });
      },
    },
  },
} satisfies DayPart;
