/*
 * A doctor prescribes and stops medicines while nurses and head nurses give the doses that are
 * open. Giving goes through the nursing rules: the patient's medicines are loaded, arranged into
 * doses together with those already noted, and one without a record or a hindrance is recorded.
 * Marks are kept in the instructions of an order and the notes of a dose, where the promises look
 * for them. Stopping and giving may run at the same time, so one promise compares the two times.
 */
import {
  administrationOf,
  arrangeDoses,
  EMPTY_ENTRY,
  hindrance,
  openDosesOf,
} from '#areas/nursing/services/medicationAdministrationRules';
import {
  getNotedDoses,
  loadPatientMedicines,
  recordDose,
} from '#areas/nursing/services/medicationAdministrations';
import { patientService } from '#areas/patients/services/patientService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { idOf } from '#core/kit/answers';
import { SAMPLE_PIN } from '#servers/sample/people';
import type { DayPart } from '../dayPart';
import { MEDICINES } from '../medicines';

/**
 * A dose without a slotId takes no part in the check for slots given twice; its notes are still
 * compared with the deeds.
 */
interface Dose {
  medicationOrderId: string;
  slotId?: string;
  status: string;
  actualTime: string;
  notes: string;
}

/**
 * In milliseconds. At 10:00 the offsets below give 08:00, 09:00, 10:00 and 11:00.
 */
const HOUR = 3_600_000;
/** Hours at which a dose is due about now, whatever the time of the day. */
const dueAround = (now: number) => [-2, -1, 0, 1].map(hours => new Date(now + hours * HOUR).toISOString());

export default {
  acts: {
    'prescribes a medicine': {
      by: 'doctor',
      often: 3,
      async act({ pick, press, dice }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        const { name, strength, drugCode } = dice.pick(MEDICINES);
        // An order has either the frequency 'prn' or four dose times around now, never both.
        const order = {
          patientId: idOf(patient),
          medicationName: name,
          strength,
          drugCode,
          dosage: strength,
          route: 'oral',
          duration: 1,
          durationUnit: 'days',
          quantity: 5 + dice.below(10),
          ...(dice.chance(0.3) ? { frequency: 'prn' } : { doseTimes: dueAround(Date.now()) }),
        };
        await press(
          'prescribe',
          instructions => medicationOrdersService.createOrder({ ...order, instructions }),
          { patient: order.patientId, name },
        );
      },
    },
    'stops a medicine': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const { rows } = await medicationOrdersService.getAll({ limit: 100 });
        // The order is chosen before the pause, so a nurse may give a dose of it while the doctor
        // is still thinking.
        const order = pick(
          rows.filter(({ status }) => ['pending', 'confirmed', 'dispensed'].includes(status)),
        );
        if (!order) return;
        await think();
        await press('stop', () => medicationOrdersService.discontinue(idOf(order)), { order: idOf(order) });
      },
    },
    ...Object.fromEntries(
      ['nurse', 'headnurse'].map(by => [
        `${by} gives a dose`,
        {
          by,
          often: 6,
          async act({ pick, press, think, colleague }) {
            const { rows } = await medicationOrdersService.getAll({ limit: 100, status: 'dispensed' });
            // A dispensed order only leads to the patient; the dose may then come from any of that
            // patient's medicines.
            const patientId = pick(rows)?.patientId;
            if (!patientId) return;
            const medicines = await loadPatientMedicines(patientId);
            const sources = { ...medicines.sources, noted: getNotedDoses() };
            const doses = arrangeDoses(medicines.orders, sources, patientId, Date.now());
            // Doses that already have a record are left out, and so are those for which hindrance
            // names an obstacle.
            const dose = pick(openDosesOf(doses).filter(each => !each.record && !hindrance(each, true)));
            if (!dose) return;
            await think();
            // The second signature comes from the other role, a head nurse for a nurse and the
            // reverse. Where none is required, the spread below adds nothing.
            const second = dose.row.requiresCoSign && {
              coSignedById: colleague(by === 'nurse' ? 'headnurse' : 'nurse').id,
              coSignerPin: SAMPLE_PIN,
            };
            // The time is taken after the pause, so it is the moment of giving and not that of
            // looking at the list.
            const body = administrationOf(
              dose,
              { ...EMPTY_ENTRY, confirmed: 'asked', ...second },
              new Date(Date.now()),
            );
            // Lives outside the callback so that it outlasts a single try: the first call passes
            // false, a repeated one true. It changes as soon as the first write has begun, whether
            // or not that write succeeds.
            let isAgain = false;
            await press(
              'give',
              notes => {
                const writing = recordDose(dose, { ...body, notes }, isAgain);
                isAgain = true;
                return writing;
              },
              { order: dose.orderId, slot: dose.slotId, name: dose.row.medicationName },
            );
          },
        },
      ]),
    ),
  },

  promises: {
    'no dose is lost, and none is there twice': {
      async broken({ records, deeds, once }) {
        const doses = await records<Dose>('medication-administrations');
        // Slots that occur a second time are reported even if their notes carry different marks,
        // as when two nurses give the same dose.
        const slots = doses.flatMap(({ slotId }) => slotId ?? []);
        return [
          ...once(
            deeds('give'),
            doses.map(({ notes }) => notes),
          ),
          ...slots.filter((slot, at) => slots.indexOf(slot) < at).map(slot => `slot ${slot} was given twice`),
        ];
      },
    },
    'nothing is given of a medicine that was stopped': {
      async broken({ records }) {
        const orders = await records<{ _id: string; discontinuedAt?: string }>('orders');
        const stopped = new Map(orders.map(({ _id, discontinuedAt }) => [_id, discontinuedAt]));
        return (await records<Dose>('medication-administrations'))
          .filter(({ medicationOrderId, status, actualTime }) => {
            // The times are compared as text, which follows the order of time as long as both are
            // ISO strings in the same form. Orders that were not stopped have no time here and
            // pass, as does a dose at the very moment of the stop.
            const at = stopped.get(medicationOrderId);
            return status === 'given' && at !== undefined && actualTime > at;
          })
          .map(({ notes, actualTime }) => `dose ${notes} at ${actualTime} came after the stop`);
      },
    },
    'whatever was prescribed is there, and once': {
      // Each prescription carries its mark as instructions, so an order stored twice shows the
      // same mark twice.
      broken: async ({ records, deeds, once }) =>
        once(
          deeds('prescribe'),
          (await records('orders')).map(({ instructions }) => instructions),
        ),
    },
  },
} satisfies DayPart;
