/*
 * Registers twins of a few mothers from two workplaces at once, deletes some registrations again,
 * and checks that what is left agrees with the patient records and the weights. A registration may
 * take a free cot along, which others may want too. The mark is kept as the complications of the
 * birth, and a deletion notes it, so that the evening can tell a deleted baby from a lost one.
 */
import { patientService } from '#areas/patients/services/patientService';
import { createBirthWithRetry } from '#areas/registries/services/birthCalls';
import { registryService } from '#areas/registries/services/registryService';
import { asText, idOf } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

/**
 * `at` has to stay a single digit, or the id grows too long; the record number in `morning` is
 * built the same way.
 */
const motherId = (at: number) => `5b1f1a52-0000-4000-c000-00000000000${at}`;
const names = ['Ana', 'Bea', 'Cora'];

interface Registration {
  _id: string;
  motherId: string;
  birthOrderInSet: number;
  childPatientId: string;
  complications?: string;
  birthWeightGrams: number;
  registrationNumber: string;
}

/** Few mothers with twins: two people have the same baby in front of them. */
async function register({ dice, pick, press, think }: Person) {
  // The last name given in `morning` tells these mothers from the other patients.
  const { rows } = await patientService.getAll({ limit: 100 });
  const mother = pick(rows.filter(({ firstName, lastName }) => firstName && lastName === 'Bearing'));
  if (!mother) return;
  // Wards or free beds that are not given count as none; the baby is then registered without a
  // cot, just as when the dice say so.
  const free = (await registryService.getNicuCapacity()).wards?.flatMap(ward => ward.freeBeds ?? []) ?? [];
  // The order also sets the weight: the first twin has 2001 g and the second 2002 g, so a weight
  // kept for the wrong twin shows in the evening.
  const [order, cot] = [dice.below(2) + 1, dice.chance(0.5) ? pick(free) : undefined];
  await think();
  await press(
    'register a baby',
    complications =>
      createBirthWithRetry({
        motherId: idOf(mother),
        childGender: 'female',
        birthOutcome: 'live_birth',
        complications,
        dateOfBirth: new Date(Date.now() - 3_600_000).toISOString(),
        birthWeightGrams: 2000 + order,
        isMultipleBirth: true,
        birthOrderInSet: order,
        multipleDeliveryGroupId: idOf(mother),
        ...(cot && { nicuAdmission: { admissionReason: 'other', bedId: cot.id } }),
      }),
    { mother: mother.firstName, order, cot: cot?.bedNumber },
  );
}

export default {
  morning: ({ facilityId }) => ({
    patients: names.map((firstName, at) => ({
      _id: motherId(at),
      id: motherId(at),
      firstName,
      lastName: 'Bearing',
      fullName: `${firstName} Bearing`,
      mrn: `MRN91000${at}`,
      gender: 'female',
      allergies: [],
      facilityId,
      currentFacilityIds: [facilityId],
      dateOfBirth: '1996-04-02',
    })),
  }),

  acts: {
    'registers a baby': { by: 'doctor', act: register },
    'registers a baby at the desk': { by: 'frontdesk', act: register },
    'deletes the registration of a baby': {
      by: 'doctor',
      // The mark of the registration is read back from the raw record before it is deleted,
      // because afterwards there is nothing left to read it from. Births without a number are
      // passed over.
      async act({ pick, press, think }) {
        const birth = pick((await registryService.listAllBirths({ limit: 100 })).rows);
        if (!birth?.registrationNumber) return;
        await think();
        await press('delete a registration', () => registryService.deleteBirth(birth._id), {
          baby: asText(birth.raw.complications),
        });
      },
    },
  },

  promises: {
    'a baby is registered once, with a record and a weight of its own': {
      async broken({ records, deeds, once }) {
        const births = await records<Registration>('births');
        const children = new Set((await records('patients')).map(idOf));
        const weighings = await records<{ patientId: string; weight: number }>('growth-patient-vitals');
        // Gives each value that stood earlier in the list: of a, b, a it returns the second a, and
        // three equal ones give two sentences.
        const twice = (values: string[]) => values.filter((value, at) => values.indexOf(value) < at);
        // Any attempt to delete counts here, whatever was told of it, and takes the baby out of
        // the search for marks. The other checks still cover each birth that is in the table.
        const gone = new Set(deeds('delete a registration').map(({ facts }) => facts.baby));
        return [
          ...twice(births.map(each => `${each.motherId}, baby ${each.birthOrderInSet}`)).map(
            baby => `${baby} is registered twice`,
          ),
          ...twice(births.map(each => each.registrationNumber)).map(number => `two babies are ${number}`),
          ...twice(births.map(each => each.childPatientId)).map(id => `two babies have the record ${id}`),
          ...births
            .filter(each => !children.has(each.childPatientId))
            .map(({ _id }) => `the baby of ${_id} has no record`),
          ...births
            .filter(each => {
              // The weighing is multiplied by 1000 to compare it with grams, and rounded, since a
              // fraction such as 2.001 need not come out as exactly 2001. The length is tested
              // first, so `own[0]` exists when it is read.
              const own = weighings.filter(({ patientId }) => patientId === each.childPatientId);
              return own.length !== 1 || Math.round(own[0]!.weight * 1000) !== each.birthWeightGrams;
            })
            .map(({ _id }) => `the baby of ${_id} was not weighed once`),
          ...once(
            deeds('register a baby').filter(({ mark }) => !gone.has(mark)),
            births.map(({ complications }) => complications),
          ),
        ];
      },
    },
  },
} satisfies DayPart;
