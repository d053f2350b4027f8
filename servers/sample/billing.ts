/*
 * Makes the billing records of the harbour facility: invoices and what follows from them, and also
 * shifts, deposits, charges and estimates. Invoices are drawn first as state and age, sorted, and
 * only then numbered and filled in. Payments, credit notes, write-offs, plans and payers read the
 * stored invoices back, so their amounts follow from those; ready accounts are likewise derived
 * from stored charge items. An invoice's position decides its payment plan, and the plan builder
 * recovers that position from the invoice number, so both sides must keep to the same numbering.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { Invoice, Payment } from '../shared/billing/invoices';
import { withBalance } from '../shared/billing/invoices';
import { cents, type Line, money, reckon, split, sum } from '../shared/billing/money';
import { type Plan, schedule } from '../shared/billing/plans';
import { ENCOUNTER_TYPES, type Encounter } from './encounters';
import { harbour } from './facilities';
import { pickFor } from './fitting';
import { type Patient, whoLived } from './patients';
import { departments } from './places';
import { type PricedService, pricedServices } from './prices';
import { soFar } from './soFar';
import { doctorsOf, type StaffMember } from './staff';

const COUNTS = { none: 0, small: 2400, large: 50_000 };

const INSURERS = ['Pacific Life', 'Kumul Health Fund', 'Island Medical Scheme'];
/**
 * Cash is listed four times among eight entries to make it the usual method.
 */
const METHODS = [
  'cash',
  'cash',
  'cash',
  'cash',
  'debit_card',
  'credit_card',
  'mobile_money',
  'bank_transfer',
];

/** How often an invoice is in which state, and how many days old it is then. */
const STATES: [share: number, status: string, from: number, to: number][] = [
  [0.6, 'paid', 0, 700],
  [0.1, 'pending', 0, 13],
  [0.08, 'overdue', 15, 240],
  [0.07, 'partially_paid', 0, 120],
  [0.03, 'on_plan', 20, 160],
  [0.02, 'draft', 0, 5],
  [0.03, 'cancelled', 3, 600],
  [0.02, 'written_off', 200, 700],
  [0.01, 'partially_written_off', 90, 400],
  [0.02, 'refunded', 5, 500],
  [0.02, 'superseded', 5, 500],
];

/**
 * Runs when the module loads, so the price list must be complete by then.
 */
const byCategory = (category: string) => pricedServices.filter(each => each.category === category);
/**
 * Grouped by category so that a category is picked first and a service second. A category with
 * many services is therefore not drawn more often than one with few.
 */
const KINDS = {
  hospital: ['consultation', 'procedure', 'imaging', 'emergency', 'supplies', 'surgery'].map(byCategory),
  lis: [byCategory('laboratory')],
  pharmacy: [byCategory('medication')],
};
/**
 * Charges of a stay also include laboratory work but no medication.
 */
const KINDS_OF_STAY = [...KINDS.hospital, ...KINDS.lis];
const nameOf = ({ description }: PricedService): string => description;

function stateOf(dice: Dice) {
  // The roll is used up share by share until it drops below zero. With 0.75, paid leaves 0.15,
  // pending leaves 0.05 and overdue takes it below zero, so the invoice is overdue.
  let at = dice.next();
  // The shares add up to 1, but subtracting fractions can leave a tiny rest after the last one;
  // the first state then stands in.
  return (
    STATES.find(([share]) => {
      at -= share;
      return at < 0;
    }) ?? STATES[0]!
  );
}

/**
 * The price is turned into cents before it is multiplied, so that fractions of a binary number
 * don't creep into the amount.
 */
const lineOf = (id: string, service: PricedService, quantity: number, serviceDate: string): Line => ({
  id,
  serviceCode: service.serviceCode,
  category: service.category,
  description: service.description,
  quantity,
  unitPrice: service.standardPrice,
  netAmount: money(cents(service.standardPrice) * quantity),
  serviceDate,
});

/** In how many parts an invoice is paid, and how many of them were: some patients fall behind. */
const planTerms = (at: number, age: number) => {
  // Position 5 gives twelve parts, since 5 % 3 is 2.
  const count = [3, 6, 12][at % 3]!;
  // At least one part stays open, whatever the age, because an active plan can't be fully paid.
  // Position 5 at 100 days has three parts paid; position 4 has none, as every fourth plan has
  // fallen behind.
  return { count, paid: at % 4 === 0 ? 0 : Math.min(count - 1, Math.floor(age / 30)) };
};

/** Invoices of two years, the oldest first, so that their numbers grow with the days. */
export function invoices(sample: Sample): (Invoice & { _id: string })[] {
  const patients = sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && each.patientType !== 'newborn');
  // Leaves before anything is picked from an empty list of patients.
  if (patients.length === 0) return [];
  const dice = sample.dice('invoices');
  const doctors = doctorsOf(sample, harbour._id);
  const places = departments.filter(each => each.facilityId === harbour._id);
  // States and ages are drawn for the whole set before any invoice is built, because the number of
  // an invoice depends on its place after sorting.
  const drawn = Array.from({ length: COUNTS[sample.size] }, () => {
    // The range from and to is in days. Squaring the roll below pulls ages towards from: for a
    // paid invoice a roll of 0.5 gives 701 * 0.25, so 175 days and not 350.
    const [, status, from, to] = stateOf(dice);
    // More of what was written lately.
    const age = from + Math.floor((to - from + 1) * dice.next() ** 2);
    // The minute is counted from midnight, between 8:00 and 17:00, and also orders invoices of the
    // same day.
    return { status, age, minute: dice.int(8 * 60, 17 * 60) };
  }).sort((a, b) => b.age - a.age || a.minute - b.minute);

  return drawn.map(({ status, age, minute }, at) => {
    const _id = sampleId('invoice', at);
    const drawnPatient = dice.pick(patients);
    // The second chance applies only to what the first one left: about 14% come from the
    // laboratory, 10% from the pharmacy and 76% from the hospital.
    const source = dice.chance(0.14) ? 'lis' : dice.chance(0.12) ? 'pharmacy' : 'hospital';
    const day = sample.day(-age);
    // Hour 0 with a large minute is intended: 510 minutes stand for 8:30.
    const createdAt = soFar(sample.time(-age, 0, minute));
    const patient = whoLived(patients, drawnPatient, sample.time(-age), createdAt);
    // Line ids join the first eight characters of the invoice id with a count from 1. Credit notes
    // refer to a line by this id.
    const lineItems = Array.from({ length: dice.int(1, 4) }, (_, line) =>
      lineOf(
        `${_id.slice(0, 8)}-${line + 1}`,
        pickFor(dice, patient, dice.pick(KINDS[source]), nameOf),
        dice.int(1, 10) > 8 ? 2 : 1,
        day,
      ),
    );
    const sums = reckon(lineItems, dice.chance(0.1) ? 5 : 0, source === 'hospital' ? 10 : 0);
    const { totalAmount } = sums;
    const isInsured = source === 'hospital' && dice.chance(0.15);
    // Rounded to a whole cent: 100.01 is 10,001 cents, and half of that becomes 50.01.
    const half = money(Math.round(cents(totalAmount) / 2));
    const isWhole = status === 'paid' || status === 'refunded';
    const terms = status === 'on_plan' ? planTerms(at, age) : undefined;
    // Adds up the parts that count as paid instead of multiplying one part, so uneven cents from
    // the split are kept. Without a plan, or with no part paid, it is 0.
    const inParts = terms ? sum(split(totalAmount, terms.count).slice(0, terms.paid)) : 0;
    const place = dice.pick(places);
    const doctor = dice.pick(doctors);
    // The due date lies 14 days after the invoice date. That is why pending invoices are at most
    // 13 days old and overdue ones at least 15. The balance set here is provisional and is
    // replaced before the invoice is returned.
    const invoice: Invoice & { _id: string } = {
      _id,
      id: _id,
      invoiceNumber: `INV-${day.slice(0, 4)}-${String(at + 1).padStart(6, '0')}`,
      status,
      invoiceDate: `${day}T00:00:00.000Z`,
      dueDate: `${sample.day(14 - age)}T00:00:00.000Z`,
      patientId: patient._id,
      patientName: patient.fullName,
      mrn: patient.mrn,
      veltoId: patient.veltoId,
      departmentId: place._id,
      departmentName: place.name,
      ...(doctor && { prescribingDoctorId: doctor.userId, doctorName: doctor.name }),
      lineItems,
      ...sums,
      paidAmount: isWhole ? totalAmount : status === 'partially_paid' ? half : inParts,
      writtenOffAmount:
        status === 'written_off' ? totalAmount : status === 'partially_written_off' ? half : 0,
      balanceAmount: totalAmount,
      paymentMethod: isInsured
        ? 'insurance'
        : isWhole || status === 'partially_paid'
          ? dice.pick(METHODS)
          : '',
      ...(isInsured && {
        insuranceProvider: dice.pick(INSURERS),
        insurancePolicyNumber: `PL-${100_000 + at}`,
        claimStatus: isWhole ? 'approved' : 'pending',
      }),
      sourceSystem: source,
      ...(source !== 'hospital' && {
        sourceInvoiceNumber: `${source === 'lis' ? 'LAB' : 'PH'}-${10_000 + at}`,
      }),
      ...(isWhole && { paidAt: createdAt }),
      ...(status === 'cancelled' && dice.chance(0.4) && { deletedAt: createdAt }),
      facilityId: harbour._id,
      createdAt,
      updatedAt: createdAt,
    };
    // Paid goes back to 0 and the whole sum moves to forgivenAmount. Because payments() skips
    // invoices with nothing paid, a refunded invoice gets no payment record.
    if (status === 'refunded')
      return { ...invoice, paidAmount: 0, forgivenAmount: totalAmount, balanceAmount: 0 };
    // A superseded invoice owes nothing although nothing was paid on it, so its balance is set by
    // hand and not worked out from the amounts.
    return status === 'superseded' ? { ...invoice, balanceAmount: 0 } : withBalance(invoice);
  });
}

/** What was paid on the invoices, most of it on the day on which they were written. */
export function payments(sample: Sample): object[] {
  // Takes the first shift, which has to be today's. It is undefined when there are no shifts.
  const [open] = shifts(sample);
  return sample
    .rows<Invoice>('ehr/invoices')
    .filter(invoice => invoice.paidAmount > 0)
    .map((invoice): Payment & { _id: string } => {
      // Several drawers are open on a day; large sums are paid at the office.
      const isSmall = invoice.paidAmount < 300 && invoice._id < '8';
      // Only small payments made since the drawer was opened belong to it. Both times are compared
      // as text, so they must be ISO strings of the same form.
      const isOfShift = open !== undefined && isSmall && String(invoice.createdAt) >= open.openedAt;
      // One payment stands for everything paid on an invoice, even where a plan was paid in
      // several parts. Plan invoices without insurance have an empty method, which becomes cash
      // here.
      return {
        _id: sampleId('payment', invoice._id),
        id: sampleId('payment', invoice._id),
        invoiceId: invoice._id,
        patientId: invoice.patientId,
        amount: invoice.paidAmount,
        method: invoice.paymentMethod || 'cash',
        kind: 'payment',
        payer: invoice.insuranceProvider ? 'Insurance' : 'Patient',
        cashierId: String(open?.cashierId ?? ''),
        ...(isOfShift && { shiftId: open._id }),
        facilityId: invoice.facilityId,
        createdAt: invoice.createdAt,
      };
    });
}

/** The cashier's drawer of today, and one that somebody forgot to close. */
export function shifts(sample: Sample) {
  const people = sample.rows<StaffMember & { userId: string }>('ehr/staff');
  const shift = (name: string, number: number, openedAt: string, openingFloat: number) => {
    // A cashier is found by name; if nobody on the staff has that name, the shift remains but its
    // cashierId is empty.
    const person = people.find(each => each.name === name);
    const _id = sampleId('cashier shift', number);
    return {
      _id,
      id: _id,
      shiftNumber: `SH-${openedAt.slice(0, 4)}-${String(number).padStart(6, '0')}`,
      cashierId: person?.userId ?? '',
      cashierName: name,
      status: 'open',
      openedAt,
      openingFloat,
      facilityId: harbour._id,
      createdAt: openedAt,
    };
  };
  if (people.length === 0 || sample.size === 'none') return [];
  // Today's shift must stay first, because payments() books onto the first one.
  return [
    shift('James Korua', 418, soFar(sample.time(0, 7, 45)), 200),
    shift('Maria Toua', 417, sample.time(-2, 8, 5), 150),
  ];
}

export function deposits(sample: Sample): object[] {
  const dice = sample.dice('deposits');
  // The first 60 stays are taken in stored order and only then sorted by start, so that deposit
  // numbers grow with the dates.
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.type === 'IPD' && stay.facilityId === harbour._id && stay.status === 'active')
    .slice(0, 60)
    .sort((a, b) => a.startedAt.localeCompare(b.startedAt));
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return stays.map((stay, at) => {
    const _id = sampleId('deposit', at);
    // Refunded is tested first and wins where both rules fit: 51 % 8 is 3 and 51 % 15 is 6, and
    // that deposit is refunded.
    const status = at % 8 === 3 ? 'refunded' : at % 15 === 6 ? 'voided' : 'collected';
    return {
      _id,
      id: _id,
      depositNumber: `DEP-${stay.startedAt.slice(0, 4)}-${String(at + 1).padStart(6, '0')}`,
      patientId: stay.patientId,
      patientName: patients.get(stay.patientId)?.fullName,
      encounterId: stay._id,
      amount: dice.pick([50, 100, 150, 200, 300, 500]),
      paymentMethod: dice.pick(METHODS),
      status,
      collectedAt: stay.startedAt,
      facilityId: harbour._id,
      createdAt: stay.startedAt,
    };
  });
}

/** What was done for the patients who are here, not billed yet. */
export function charges(sample: Sample): object[] {
  const dice = sample.dice('charges');
  // Takes in active stays of every type, while deposits are only for inpatients.
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.status === 'active' && stay.facilityId === harbour._id);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return stays.slice(0, 120).flatMap((stay, at) =>
    Array.from({ length: dice.int(1, 5) }, (_, line) => {
      // The patient of a stay must be among the stored patients, since the lookup isn't checked.
      const service = pickFor(dice, patients.get(stay.patientId)!, dice.pick(KINDS_OF_STAY), nameOf);
      const _id = sampleId('charge', `${at} ${line}`);
      return {
        _id,
        id: _id,
        encounterId: stay._id,
        encounterType: ENCOUNTER_TYPES[stay.type],
        patientId: stay.patientId,
        category: service.category,
        description: service.description,
        serviceCode: service.serviceCode,
        quantity: 1,
        unitPrice: service.standardPrice,
        netAmount: service.standardPrice,
        serviceDate: stay.startedAt.slice(0, 10),
        payerType: 'patient',
        status: 'posted',
        facilityId: harbour._id,
        createdAt: stay.startedAt,
      };
    }),
  );
}

/** Visits whose charges are complete: their invoices can be written in one go. */
export function readyAccounts(sample: Sample): object[] {
  // Several charges of one encounter collapse into one id. A set keeps the order of first
  // appearance, so the nine taken below are the last encounters to appear among the charges.
  const ids = new Set(sample.rows('ehr/charge-items').map(each => String(each.encounterId)));
  return [...ids].slice(-9).map(encounterId => ({
    _id: encounterId,
    id: encounterId,
    status: 'ready',
    facilityId: harbour._id,
  }));
}

/**
 * The year comes from the first four characters of the day. The count starts at 000001 and doesn't
 * begin again with a new year.
 */
const numbered = (prefix: string, day: string, at: number) =>
  `${prefix}-${day.slice(0, 4)}-${String(at + 1).padStart(6, '0')}`;

/**
 * Filtering keeps the stored order. As invoices are written oldest first, a slice from the end
 * gives the newest and one from the start the oldest.
 */
const withStatus = (sample: Sample, status: string) =>
  sample
    .rows<Invoice>('ehr/invoices')
    .filter(each => each.status === status && each.sourceSystem === 'hospital');

/**
 * Open records go through the first three by at % 3; applied is given to the finished ones
 * directly.
 */
const STEPS = ['pending_approval', 'approved', 'rejected', 'applied'];

export function creditNotes(sample: Sample): object[] {
  const open = withStatus(sample, 'pending').slice(-9);
  const done = withStatus(sample, 'superseded').slice(-6);
  // Counts one day for each note, so that the last is dated yesterday. With 15 notes the first is
  // 15 days old.
  const days = done.length + open.length;
  // Finished notes come first and so get the lower numbers and the earlier dates.
  return [...done, ...open].map((invoice, at) => {
    const _id = sampleId('credit note', at);
    // Only the first line is credited, with its full amount, so an invoice needs at least one
    // line.
    const [line] = invoice.lineItems;
    const status = at < done.length ? 'applied' : STEPS[at % 3]!;
    return {
      _id,
      id: _id,
      creditNoteNumber: numbered('CN', sample.day(), at),
      originalInvoiceId: invoice._id,
      reason: at % 3 === 0 ? 'duplicate_charge' : 'billing_error',
      reasonDetail: '',
      status,
      lineItems: [
        { originalLineItemId: line!.id, description: line!.description, creditAmount: line!.netAmount },
      ],
      totalCreditAmount: line!.netAmount,
      ...(status === 'applied' && { appliedAt: sample.time(at - days, 11) }),
      facilityId: harbour._id,
      createdAt: sample.time(at - days, 10),
    };
  });
}

export function writeOffs(sample: Sample): object[] {
  // The oldest overdue invoices are proposed, as these are the least likely to be paid.
  const open = withStatus(sample, 'overdue').slice(0, 8);
  const done = withStatus(sample, 'written_off').slice(-8);
  const days = done.length + open.length;
  return [...done, ...open].map((invoice, at) => {
    const _id = sampleId('write-off', at);
    const status = at < done.length ? 'applied' : STEPS[at % 3]!;
    // An applied write-off takes the amount recorded on the invoice; one still under decision
    // takes what is open there.
    return {
      _id,
      id: _id,
      writeOffNumber: numbered('WO', sample.day(), at),
      invoiceId: invoice._id,
      reason: 'bad_debt',
      reasonDetail: '',
      status,
      amount: status === 'applied' ? invoice.writtenOffAmount : invoice.balanceAmount,
      ...(status === 'applied' && { appliedAt: sample.time(at - days, 11) }),
      facilityId: harbour._id,
      createdAt: sample.time(at - days, 10),
    };
  });
}

export function plans(sample: Sample): object[] {
  const today = Date.parse(sample.day());
  return withStatus(sample, 'on_plan').map((invoice, at): Plan & { _id: string } => {
    const _id = sampleId('payment plan', at);
    // Both dates are without a time and therefore read as UTC midnight, so the difference is in
    // whole days whatever the local zone.
    const age = Math.round((today - Date.parse(invoice.invoiceDate.slice(0, 10))) / 86_400_000);
    // Gets back the position that invoices() passed in: a number ending in 000123 gives 122, hence
    // twelve parts. Changing the width or start of invoice numbers would give the plan other terms
    // than its invoice.
    const { count, paid } = planTerms(Number(invoice.invoiceNumber.slice(-6)) - 1, age);
    // The plan begins five days after the invoice: at an age of 20 days that is 15 days ago.
    const begun = sample.day(5 - age);
    // The 12 is passed only where no part is paid. Plans with paid parts get 0, because invoices()
    // worked out their paid amount from a plain split of the total.
    const made = schedule(invoice.totalAmount, paid === 0 ? 12 : 0, count, 'monthly', begun);
    const installments = made.installments.map((each, index) => {
      const isPaid = index < paid;
      // A part that falls due today is still pending; it is overdue from the next day on. The
      // dates are compared as text.
      const status = isPaid ? 'paid' : each.dueDate < sample.day() ? 'overdue' : 'pending';
      const payment = isPaid && { paidAmount: each.amount, paidAt: `${each.dueDate}T02:00:00.000Z` };
      // The id and status stand last so that they replace those from the schedule. For an unpaid
      // part, payment is false and spreads to nothing.
      return { ...each, ...payment, id: `${_id.slice(0, 8)}-${each.installmentNumber}`, status };
    });
    // The fields after the spread schedule take precedence, so the paid amount is the invoice's
    // own figure.
    return {
      _id,
      id: _id,
      planNumber: numbered('PP', begun, at),
      invoiceId: invoice._id,
      patientId: invoice.patientId,
      patientName: invoice.patientName,
      ...made,
      frequency: 'monthly',
      status: 'active',
      paidAmount: invoice.paidAmount,
      paidBefore: 0,
      installments,
      facilityId: harbour._id,
      createdAt: `${begun}T02:00:00.000Z`,
    };
  });
}

const QUOTES = ['draft', 'presented', 'presented', 'converted', 'expired'];

export function estimates(sample: Sample): object[] {
  const dice = sample.dice('estimates');
  const patients = sample.rows<Patient>('ehr/patients').filter(each => each.facilityId === harbour._id);
  // Uses the patients at positions 40 to 59; with 40 or fewer there are no estimates.
  return patients.slice(40, 60).map((patient, at) => {
    const _id = sampleId('estimate', at);
    // One operation and three units of accommodation. The operation is fitted to the patient, the
    // accommodation is picked freely.
    const lineItems = [
      pickFor(dice, patient, byCategory('surgery'), nameOf),
      dice.pick(byCategory('accommodation')),
    ].map((service, line) =>
      lineOf(`${_id.slice(0, 8)}-${line + 1}`, service, line === 0 ? 1 : 3, sample.day()),
    );
    // Every fifth estimate has expired, and its last valid day must lie in the past: position 4
    // gives 6 days ago, while for position 19 the limit of -1 makes it yesterday. The others stay
    // valid for 20 days.
    return {
      _id,
      id: _id,
      estimateNumber: numbered('EST', sample.day(at - 20), at),
      patientId: patient._id,
      patientName: patient.fullName,
      lineItems,
      ...reckon(lineItems, 0, 10),
      validUntil: sample.day(at % 5 === 4 ? Math.min(at - 10, -1) : 20),
      notes: '',
      status: QUOTES[at % 5],
      facilityId: harbour._id,
      createdAt: sample.time(at - 20, 9),
    };
  });
}

/**
 * The first entry is undefined and stands for an invoice without a claim; such a payer gets no
 * claimId.
 */
const CLAIMS = [undefined, 'submitted', 'delayed', 'approved', 'partially_approved', 'rejected', 'appealed'];

/** Insured invoices with their insurer's share. */
export function invoicePayers(sample: Sample): object[] {
  return sample
    .rows<Invoice>('ehr/invoices')
    .filter(each => each.insuranceProvider && !['cancelled', 'superseded', 'refunded'].includes(each.status))
    .slice(-140)
    .map((invoice, at) => {
      const _id = sampleId('invoice payer', at);
      const claimStatus = CLAIMS[at % CLAIMS.length];
      // The insurer covers 80%, rounded to a cent: 80.00 of a total of 100.00.
      const coverageAmount = money(Math.round(cents(invoice.totalAmount) * 0.8));
      // A partly approved claim gets three quarters of the cover, so 60.00 of 80.00. The amount is
      // worked out for the other states too but written only where the state ends in approved.
      const approved =
        claimStatus === 'approved' ? coverageAmount : money(Math.round(cents(coverageAmount) * 0.75));
      return {
        _id,
        id: _id,
        invoiceId: invoice._id,
        patientId: invoice.patientId,
        payerType: 'primary_insurance',
        payerName: invoice.insuranceProvider,
        policyNumber: invoice.insurancePolicyNumber,
        coverageAmount,
        coveragePercentage: 80,
        claimStatus,
        ...(claimStatus && { claimId: `CL-${20_000 + at}` }),
        ...(claimStatus?.endsWith('approved') && { approvedAmount: approved }),
        ...(claimStatus === 'rejected' && {
          denialReason: 'Not covered by the policy',
          denialReasonCode: 'CO-96',
        }),
        facilityId: harbour._id,
        createdAt: invoice.createdAt,
      };
    });
}
