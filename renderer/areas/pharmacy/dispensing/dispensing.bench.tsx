/*
 * Measures how long the bench takes to show with a queue of 500 prescriptions beside it. The rows
 * are built once when the module loads, so making them isn't part of the time. Each run mounts the
 * real component with its real hooks into a fresh element and waits until a queue row has been
 * painted.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { usePrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { prescriptionRowOf } from '../services/prescriptionRows';
import { Bench } from './Bench';
import { useDispense } from './useDispense';
import type { QueueState } from './useDispensingQueue';
import { useQueueSteps } from './useQueueSteps';
import './dispensing.css';

const WAITING = 500;
const nothing = () => {};
/**
 * The remainders mix the cases: every ninth row is on hold, every seventh urgent, and row 63 is
 * both. Creation times lie one minute apart, so row 499 is a little over eight hours old.
 */
const rows = Array.from({ length: WAITING }, (_, n) =>
  prescriptionRowOf({
    _id: `rx-${n}`,
    orderNumber: `RX-${n}`,
    status: n % 9 === 0 ? 'on-hold' : 'confirmed',
    priority: n % 7 === 0 ? 'urgent' : 'routine',
    patient: {
      _id: `p-${n}`,
      name: 'Mary Kila',
      gender: 'female',
      dateOfBirth: '1984-05-03',
      mrn: `MRN${n}`,
    },
    medicationNames: ['Paracetamol 500 mg', 'Amoxicillin 500 mg'],
    orderIds: [`a${n}`, `b${n}`],
    quantitiesToDispense: [40, 21],
    createdAt: new Date(Date.now() - n * 60_000).toISOString(),
  }),
);
/** As the page has it once the queue has arrived. */
const state = {
  rows,
  recalls: new Set(),
  queue: { data: { rows }, reload: async () => {} },
} as unknown as QueueState;

const USER = { id: 'joseph', email: '', name: 'Joseph Mek', role: 'pharmacist', roles: ['pharmacist'] };

/**
 * The hooks have to run inside a component. They share the fixed state above, whose cast hides
 * absent fields from the type check: a field that Bench starts to read must be added there by
 * hand.
 */
function WorkingBench() {
  const { queue, recalls } = state;
  const dispensing = useDispense({ user: USER, queue, rows, recalls, isWhole: true });
  const steps = useQueueSteps(queue);
  const decisions = usePrescriptionActions({ reload: [queue], rows });
  return (
    <Bench
      state={state}
      user={USER}
      dispensing={dispensing}
      steps={steps}
      decisions={decisions}
      filters={null}
      openId=""
      onOpen={nothing}
    />
  );
}

/**
 * Kept outside run so that the next run can clear away what the last one left.
 */
let place: HTMLElement;
let root: Root;

export const queue: Measure = {
  name: `a dispensing queue of ${WAITING} shows beside the bench`,
  limit: 150,
  async run() {
    // Unmounted before its element is removed; on the first run neither exists yet.
    root?.unmount();
    place?.remove();
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    // Lets the clearing and the empty element be painted first, so that they don't count in the
    // time.
    await painted();
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <WorkingBench />
      </VeltoProvider>,
    );
    // Looks once per frame for the first queue row, because render returns before the rows are in
    // the page. The class dq-row is what ends the wait, so renaming it in the queue means renaming
    // it here.
    while (!place.querySelector('.dq-row')) await new Promise(requestAnimationFrame);
    await painted();
    return performance.now() - start;
  },
  after: () => root.unmount(),
};
