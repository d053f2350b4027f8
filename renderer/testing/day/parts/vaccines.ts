/*
 * Sets up three children, a vaccine of three doses and a small stock, and lets several roles give,
 * chart, void and annotate doses of it. Giving goes through `administerBatch`, which may draw on a
 * vial, while charting calls `recordImmunization` with no batch at all. The promises then compare
 * four things that must agree: the immunization records, the children's plans, the stock with its
 * open vials, and the allergies. Voiding matters to each of these checks, since a voided record
 * must not close a dose, use up a vial's dose or keep an allergy alive.
 */
import { isDoseOpen } from '#areas/registries/services/doseStatus';
import { immunizationService, unwrapEnvelope } from '#areas/registries/services/immunizationService';
import { registryService } from '#areas/registries/services/registryService';
import { ApiError } from '#core/http/ApiError';
import { inside, isRecord } from '#core/kit/answers';
import type { Act, DayPart, Person } from '../dayPart';

const VACCINE = 'Dayvax';
/**
 * Ties the schedule, the stock and the open vials together; the stock promise selects its rows by
 * this code alone.
 */
const CODE = 'DAYVAX';
/**
 * Five doses in a vial, three vials in a batch and two batches make 30 doses, the total that the
 * stock promise starts from.
 */
const [PER_VIAL, VIALS, BATCHES] = [5, 3, 2];
const childId = (at: number) => `5b1f1a52-0000-4000-e000-00000000000${at}`;
const CHILDREN = [1, 2, 3].map(childId);
/**
 * The children are 200 days old and the three doses are planned for days 28, 56 and 84, so each
 * child has reached the age for all of them when the day begins.
 */
const bornOn = () => new Date(Date.now() - 200 * 86_400_000).toISOString().slice(0, 10);
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/**
 * `doseNumber` may be a number or a text, so compare it by its digits. `vialTaken` is present only
 * on doses that count against the stock.
 */
interface Given {
  _id: string;
  patientId: string;
  vaccineName: string;
  doseNumber: number | string;
  notes?: string;
  voidedAt?: string;
  recordedBy?: string;
  reactionSeverity?: string;
  vialTaken?: object;
}
/**
 * One planned dose of one child. It counts as closed once `immunizationRecordId` is set, and that
 * id must lead to a `Given` record.
 */
interface Planned {
  patientId: string;
  vaccineName: string;
  doseNumber: string;
  immunizationRecordId?: string;
}

async function openDose({ pick, dice }: Person) {
  const patientId = dice.pick(CHILDREN);
  const plan = await registryService.getPatientVaccineSchedule(patientId);
  // The new plan is not read back here: the pick below still works on the empty list, so this turn
  // yields no dose and a later turn finds the plan. Callers must therefore handle a missing
  // `dose`.
  if (plan.length === 0) await registryService.generatePatientVaccineSchedule(patientId);
  return { patientId, dose: pick(plan.filter(each => each.vaccineName === VACCINE && isDoseOpen(each))) };
}

/**
 * The chosen `_id` is sent back to a service for voiding or for a reaction, so entries whose id
 * starts with `local_` are left out. The result may be empty, which callers check before they go
 * on.
 */
const recordOf = async ({ pick, dice }: Person) =>
  pick(
    (await registryService.getRecordedDoses(dice.pick(CHILDREN))).filter(
      ({ _id, vaccineName }) => vaccineName === VACCINE && !_id.startsWith('local_'),
    ),
  );

/**
 * Builds the same act for different roles. They share three children and read the open dose before
 * they pause, so two of them can go for the same dose.
 */
const gives = (by: string): Act => ({
  by,
  often: 3,
  async act(person) {
    const { dose, patientId } = await openDose(person);
    // A failed stock request counts as an empty stock. The act then goes on without a batch
    // instead of ending in an error.
    const stock = await immunizationService.getVaccineStock(VACCINE).catch(() => []);
    if (!dose) return;
    await person.think();
    const batch = person.pick(stock.flatMap(({ batches }) => batches));
    // With no batch to name there is no choice; otherwise the dice decide, so both ways of giving
    // are used. The automatic way sends no `stockBatchId` and sets `needsServer`.
    const isAuto = !batch || person.dice.chance(0.5);
    await person.press(
      'give a vaccine',
      async notes => {
        const item = { scheduleId: dose._id, administeredDate: new Date().toISOString(), notes };
        const answer = unwrapEnvelope(
          await immunizationService.administerBatch([isAuto ? item : { ...item, stockBatchId: batch._id }], {
            needsServer: isAuto,
          }),
        );
        // The list of results may sit at the top, as in `{ results: [...] }`, or one level down,
        // as in `{ data: { results: [...] } }`.
        const { results } = Array.isArray(inside(answer).results)
          ? inside(answer)
          : inside(inside(answer).data);
        const [outcome] = Array.isArray(results) ? results : [];
        // The call can succeed as a whole while its single item was refused. Without this throw
        // the callback would resolve as if the dose had been given, and the deed would have no
        // record to match it.
        if (isRecord(outcome) && outcome.ok === false)
          throw new ApiError(String(outcome.error), { status: 409 });
      },
      { patientId, dose: dose.doseNumber },
    );
  },
});

export default {
  // The stock is placed at the pharmacist's facility, while the children and the schedule belong
  // to `facilityId`.
  morning: ({ facilityId, people }) => ({
    patients: CHILDREN.map((_id, at) => ({
      _id,
      id: _id,
      firstName: `Child ${at}`,
      lastName: 'Dayvax',
      fullName: `Child ${at} Dayvax`,
      mrn: `MRN92000${at}`,
      gender: 'female',
      allergies: [],
      dateOfBirth: bornOn(),
      facilityId,
      currentFacilityIds: [facilityId],
    })),
    'vaccine-schedule': [1, 2, 3].map(number => ({
      _id: `dayvax-${number}`,
      vaccineName: VACCINE,
      doseNumber: `Dose ${number}`,
      seriesName: VACCINE,
      vaccineCode: CODE,
      source: 'hospital',
      facilityId,
      ageInDays: 28 * number,
      sortOrder: 900 + number,
      route: 'By mouth',
      site: '',
      isEnabled: true,
      isMandatory: false,
      isActive: true,
      stockDrugCode: CODE,
      dosesPerUnit: PER_VIAL,
      defaultOpenVialHours: 48,
    })),
    'pharmacy-stock': Array.from({ length: BATCHES }, (_, at) => ({
      _id: `dayvax-batch-${at}`,
      medicineId: CODE,
      medicineName: `${VACCINE} vaccine`,
      drugCode: CODE,
      batchNumber: `DV${at}`,
      expiryDate: `203${at + 1}-01-01`,
      quantity: VIALS,
      unit: 'vial',
      strength: '',
      classification: 'Vaccine',
      isActive: true,
      facilityId: people.pharmacist!.facilityId,
    })),
  }),

  acts: {
    'gives a vaccine': gives('headnurse'),
    'gives a vaccine as well': gives('nurse'),
    'gives a vaccine on the round': gives('doctor'),
    'records a vaccine in the chart': {
      by: 'doctor',
      async act(person) {
        const { dose, patientId } = await openDose(person);
        if (!dose) return;
        await person.think();
        // Keeps the digits only, so 'Dose 2' is sent as '2'.
        const doseNumber = dose.doseNumber.replace(/\D/g, '');
        await person.press('record a vaccine', notes =>
          registryService.recordImmunization({
            patientId,
            vaccineName: `${VACCINE} vaccine`,
            vaccineCode: CODE,
            doseNumber,
            notes,
            administeredDate: new Date().toISOString(),
          }),
        );
      },
    },
    'removes a wrong entry': {
      by: 'doctor',
      async act(person) {
        const record = await recordOf(person);
        if (!record) return;
        await person.think();
        // Voiding undoes more than the entry: afterwards no planned dose may point to this record,
        // and a dose taken from a vial has to be accounted for again.
        await person.press('remove a vaccine', reason => immunizationService.voidRecord(record._id, reason));
      },
    },
    'records a reaction': {
      by: 'headnurse',
      async act(person) {
        const record = await recordOf(person);
        if (!record) return;
        await person.think();
        // `severe` fills two of the four places, which makes it likelier. The milder values matter
        // too: a later `mild` on the same record replaces the severe reaction on which the allergy
        // rests.
        const reactionSeverity = person.dice.pick(['none', 'mild', 'severe', 'severe']);
        await person.press('record a reaction', adverseReactions =>
          registryService.recordImmunizationReaction(record._id, { reactionSeverity, adverseReactions }),
        );
      },
    },
  },

  promises: {
    'a vaccine that was given is recorded once, and closes the dose that it was': {
      async broken({ records, deeds, once }) {
        const given = await records<Given>('immunization');
        const byId = new Map(given.map(each => [each._id, each]));
        const plan = (await records<Planned>('vaccine-schedules')).filter(
          ({ vaccineName }) => vaccineName === VACCINE,
        );
        const closed = plan.filter(each => each.immunizationRecordId);
        // An id that occurs twice means that one injection closed two planned doses; the check
        // below reports its second and later occurrences.
        const ids = closed.map(each => each.immunizationRecordId);
        // Brings both spellings together: 'Dose 2' and the number 2 both become '2'.
        const numberIn = (value: unknown) => String(value).replace(/\D/g, '');
        return [
          ...once(
            [...deeds('give a vaccine'), ...deeds('record a vaccine')],
            given.map(({ notes }) => notes),
          ),
          ...ids.filter((id, at) => ids.indexOf(id) < at).map(id => `${id} closes two doses`),
          ...closed
            .filter(({ immunizationRecordId, patientId, doseNumber }) => {
              // The id is certain to be set, because `closed` holds only such doses, but the
              // record itself may be absent; that counts as not given.
              const record = byId.get(immunizationRecordId!);
              const isOwn = record?.patientId === patientId && !record.voidedAt;
              // The record must belong to the same child, must not be voided and must carry the
              // same dose number.
              return !isOwn || numberIn(record.doseNumber) !== numberIn(doseNumber);
            })
            .map(each => `${each.doseNumber} of ${each.patientId} was not given`),
          ...given
            .filter(({ _id, recordedBy, voidedAt }) => recordedBy && !voidedAt && !ids.includes(_id))
            .map(({ _id }) => `${_id} was given and is still due`),
        ];
      },
    },
    'vials hold what was not given': {
      async broken({ records }) {
        const shelf = (await records<{ drugCode: string; quantity: number }>('pharmacy-stock')).filter(
          ({ drugCode }) => drugCode === CODE,
        );
        const open = (await records<{ drugCode: string; dosesLeft: number }>('open-vials')).filter(
          ({ drugCode }) => drugCode === CODE,
        );
        // Doses without `vialTaken`, such as those given without stock, do not enter the sum. A
        // voided dose leaves it too, so its dose has to reappear on the shelf or in an open vial.
        const given = (await records<Given>('immunization')).filter(each => each.vialTaken && !each.voidedAt);
        const left = sum(shelf.map(each => each.quantity)) * PER_VIAL + sum(open.map(each => each.dosesLeft));
        // What the pharmacy itself has moved: a ward's supplies, a count.
        const moved = (
          await records<{ drugCode: string; type: string; quantity: number }>('stock-movements')
        ).filter(each => each.drugCode === CODE && !each.type.startsWith('vaccination'));
        // Movements are counted in vials and carry their sign, so a ward that takes one vial
        // lowers the total from 30 to 25. Vaccination movements stay out because they only shift
        // doses from the shelf to open vials and children.
        const all = PER_VIAL * (VIALS * BATCHES + sum(moved.map(each => each.quantity)));
        // For example, one vial opened and two doses given leaves 5 full vials, or 25 doses, plus
        // 3 in the open one: 28 left and 2 given make 30.
        return left + given.length === all ? [] : [`${left} doses left and ${given.length} given of ${all}`];
      },
    },
    'a severe reaction is an allergy for as long as it stands': {
      async broken({ records }) {
        const given = await records<Given>('immunization');
        const children = await records<{ _id: string; allergies?: string[] }>('patients');
        return children
          .filter(({ _id }) => CHILDREN.includes(_id))
          .filter(({ _id, allergies = [] }) => {
            const own = given.filter(each => each.patientId === _id && !each.voidedAt);
            const reacted = own.some(each => each.reactionSeverity === 'severe');
            // Checked both ways: a severe reaction needs the allergy, and an allergy without a
            // standing severe reaction is a breach as well. The allergy has to read exactly
            // 'Dayvax vaccine'.
            return reacted !== allergies.includes(`${VACCINE} vaccine`);
          })
          .map(({ _id, allergies }) => `the allergies of ${_id} are ${allergies?.join(', ') || 'none'}`);
      },
    },
  },
} satisfies DayPart;
