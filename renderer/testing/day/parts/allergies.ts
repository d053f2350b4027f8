/*
 * Lets doctors and nurses add and remove allergies of the same few patients, and asks in the
 * evening whether each confirmed one still warns. An act reads the names, pauses, and then saves a
 * whole list worked out from what it read, so somebody else's change can fall in between. The mark
 * of the deed is itself the name of the allergy, which is how the promise finds it again.
 */
import { allergiesToSave } from '#areas/patients/services/allergyList';
import { patientService } from '#areas/patients/services/patientService';
import { allergyNames, allergyState } from '#core/clinical/allergyState';
import { idOf } from '#core/kit/answers';
import type { Act, DayPart, Person } from '../dayPart';

/**
 * Joins the separate entries with the list on the patient's own record. Acts and promise both read
 * through here, so they judge by the same names.
 */
async function namesOf(patientId: string): Promise<string[]> {
  const [entries, { allergies: listed }] = await Promise.all([
    patientService.getAllergies(patientId),
    patientService.getById(patientId),
  ]);
  return allergyNames(allergyState({ entries, listed }));
}

/**
 * `before` has to be the list as it was read, not a fresh one: it is compared with `after`, and
 * goes along with the update as the state that the change started from.
 */
const save = async (patientId: string, before: string[], after: string[]) =>
  patientService.update(
    patientId,
    { allergies: await allergiesToSave(patientId, { before, after }) },
    { allergies: before },
  );

/**
 * Reads first and pauses afterwards, so that `before` may be out of date when it is used. Without
 * a patient it gives undefined, which callers turn into `{}`.
 */
async function somebody({ pick, think }: Person) {
  const patientId = idOf(pick((await patientService.getAll({ limit: 100 })).rows));
  if (!patientId) return;
  const before = await namesOf(patientId);
  await think();
  return { patientId, before };
}

const writesDown = (by: string): Act => ({
  by,
  often: 2,
  async act(person) {
    const { patientId, before } = (await somebody(person)) ?? {};
    if (patientId && before)
      await person.press('write an allergy', name => save(patientId, before, [...before, name]), {
        patientId,
      });
  },
});

export default {
  acts: {
    'writes an allergy down': writesDown('doctor'),
    'writes down what a patient tells her': writesDown('nurse'),
    'hears of an allergy at the desk': writesDown('headnurse'),
    'takes a wrong allergy out': {
      by: 'doctor',
      async act(person) {
        const { patientId, before } = (await somebody(person)) ?? {};
        // Only what these people wrote: others reckon with the allergies that they have caused.
        const name = person.pick((before ?? []).filter(each => /^m\d+x\d+$/.test(each)));
        // The name taken out is the mark of an earlier deed; kept in the facts, it lets the
        // promise pair the two.
        if (!patientId || !before || !name) return;
        await person.press(
          'remove an allergy',
          () =>
            save(
              patientId,
              before,
              before.filter(each => each !== name),
            ),
          { name },
        );
      },
    },
  },

  promises: {
    'an allergy that was written down warns until somebody takes it out': {
      on: 'nurse',
      async broken({ deeds }) {
        // A removal that waits or ended unclear may have worked, so it excuses a missing name; a
        // refused one does not.
        const removed = deeds('remove an allergy').filter(({ told }) => told !== 'refused');
        const lost = await Promise.all(
          deeds('write an allergy')
            .filter(({ told, mark }) => told === 'done' && !removed.some(({ facts }) => facts.name === mark))
            .map(async ({ mark, by, facts }) => {
              const names = await namesOf(String(facts.patientId));
              return names.includes(mark) ? [] : [`${mark}, written by ${by}, warns nobody`];
            }),
        );
        return lost.flat();
      },
    },
  },
} satisfies DayPart;
