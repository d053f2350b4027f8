/*
 * Makes the rows of the departments' reports, from the emergency room to the small clinics, and
 * lists each maker under its report's key at the end. A maker takes the call and the chosen days,
 * picks the records whose moment lies in them and turns them into plain fields. Daily figures go
 * through one helper that gives a row to each day, registers hand dated rows to newest, and some
 * tables are sorted by count or by a date that is due. Stock of medicines and blood is shown as it
 * is now. No maker keeps anything between calls.
 */
import { ageOf } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import type { Call } from '../../../kit/routes';
import type { Fields } from '../../../kit/table';
import type { BirthEntry } from '../../../sample/births';
import type { Unit } from '../../../sample/bloodBank';
import type { ControlledLog } from '../../../sample/controlledRegister';
import type { Patient } from '../../../sample/patients';
import type { StockBatch } from '../../../sample/pharmacyStock';
import type { Ward } from '../../../sample/places';
import { unitState } from '../../bloodUnits';
import { requestsOf } from '../../laboratory';
import { gestationOn, type Pregnancy } from '../../maternity';
import { pharmacyOf } from '../../pharmacyShelves';
import { theatreUse } from '../../theatreUse';
import { wardDays } from '../beds';
import {
  countsOf,
  eachDay,
  groupsOf,
  minutesBetween,
  mostFirst,
  percentile,
  type ReportDays,
  share,
} from '../days';
import { emergencyOutcomes, isWaiting, type Visit, visitsIn, WAIT_TARGET } from '../visits';
import {
  clinicRecords,
  clinicRegister,
  daysBetween,
  hasChronicIllness,
  newest,
  person,
  type ReportTable,
  rowsIn,
} from './people';

/**
 * The order of these entries is the order of the rows in the triage tally, which reads the values
 * from here.
 */
const LEVELS: Readonly<Record<string, string>> = {
  level_1: 'Resuscitation',
  level_2: 'Emergency',
  level_3: 'Urgent',
  level_4: 'Semi-urgent',
  level_5: 'Non-urgent',
};
/**
 * A missing or unknown priority falls under the same words that the triage tally adds to its list.
 * If the two differed, these visits would drop out of the tally.
 */
const levelOf = ({ priority }: Visit) => LEVELS[String(priority)] ?? 'Not triaged';

/**
 * Whole minutes from arrival to treatment. Visits without treatment give no entry, so the list can
 * be shorter than the visits, and a treatment noted before the arrival counts as 0 and not as a
 * negative wait.
 */
const waitsOf = (visits: readonly Visit[]) =>
  visits.flatMap(({ startedAt, treatmentStartedAt }) =>
    treatmentStartedAt ? [Math.max(0, Math.round(minutesBetween(startedAt, treatmentStartedAt)))] : [],
  );

/**
 * One row for each day, the newest first, even where nothing happened. With items only on the
 * second of three days, figures is called three times, twice with an empty list, so it must cope
 * with one: a largest value or a first item needs its own answer there.
 */
const eachDayOf = <Item>(
  days: ReportDays,
  items: readonly Item[],
  momentOf: (item: Item) => unknown,
  figures: (own: readonly Item[]) => Fields,
): Fields[] => {
  // The day comes from the report's own dayOf and not from cutting the text of the moment, so that
  // the groups have the same keys as the days walked through below.
  const groups = groupsOf(items, item => days.dayOf(momentOf(item)));
  return eachDay(days)
    .reverse()
    .map(date => ({ date, ...figures(groups.get(date) ?? []) }));
};

const emergencyStatistics: ReportTable = (call, days) =>
  eachDayOf(
    days,
    visitsIn(call, days, 'ED'),
    ({ startedAt }) => startedAt,
    own => {
      const { admitted, wentHome: home, leftWithoutTreatment: left } = emergencyOutcomes(own);
      // Seen asks only whether treatment began, whatever came of the visit, so it stands beside
      // the outcomes and is not one more share of the total.
      const seen = own.filter(({ treatmentStartedAt }) => treatmentStartedAt).length;
      return { visits: own.length, seen, admitted, home, left };
    },
  );

const emergencyWaits: ReportTable = (call, days) =>
  eachDayOf(
    days,
    visitsIn(call, days, 'ED'),
    ({ startedAt }) => startedAt,
    own => {
      const waits = waitsOf(own);
      // Whoever still waits has waited at least until now.
      const soFar = own
        .filter(isWaiting)
        .map(visit => Math.round(minutesBetween(visit.startedAt, new Date().toISOString())));
      // The median is taken from finished waits alone, while the longest and the late ones also
      // count those who still wait. With finished waits of 10, 20 and 60 minutes and one patient
      // waiting for 200, the median looks at the first three and the longest is 200. As the open
      // waits grow, the same day can show other figures an hour later.
      const all = [...waits, ...soFar];
      return {
        visits: own.length,
        median: percentile(waits, 50),
        longest: all.length > 0 ? Math.max(...all) : null,
        late: all.filter(wait => wait > WAIT_TARGET).length,
        category: mostFirst(countsOf(own, levelOf))[0]?.[0],
      };
    },
  );

const triageTally: ReportTable = (call, days) => {
  const levels = groupsOf(visitsIn(call, days, 'ED'), levelOf);
  // The list of levels leads here and not the groups found, so each level has its row in a fixed
  // order, with 0 visits if nobody came with it.
  return [...Object.values(LEVELS), 'Not triaged'].map(category => {
    const own = levels.get(category) ?? [];
    const { admitted } = emergencyOutcomes(own);
    return { category, visits: own.length, median: percentile(waitsOf(own), 50), admitted };
  });
};

const intensiveBeds: ReportTable = (call, days) => {
  const wards = call.table<Ward>('ehr:wards');
  // There is a row for each ward and day here; the type of the ward decides, not its name. A ward
  // that is no longer in the table has no type and falls out.
  const own = wardDays(call, days).filter(({ wardId }) => wards.get(wardId)?.type === 'icu');
  return newest(
    [...groupsOf(own, ({ day }) => day)].map(([date, rows]) => {
      // Beds are summed over the wards before the share is taken: 4 of 10 and 5 of 5 make 9 of 15,
      // which is 60 percent, where the mean of the two wards would say 70.
      const [occupied, total] = [
        rows.reduce((all, row) => all + row.occupied, 0),
        rows.reduce((all, row) => all + row.total, 0),
      ];
      return { date, occupied, total, occupancy: share(occupied, total) };
    }),
  );
};

/**
 * The end of the stay decides whether it belongs to the days, so a patient admitted long before is
 * listed if the stay ended within them. Without a disposition the status stands in as the outcome.
 */
const intensiveOutcomes: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn(call, 'icu-ends')
      .filter(({ endedAt }) => isIn(endedAt))
      .map(each => ({
        ...person(call, each.patientId),
        date: each.endedAt,
        admitted: each.admittedAt,
        diagnosis: each.admissionDiagnosis,
        days: daysBetween(each.admittedAt, each.endedAt),
        outcome: inWords(String(each.dischargeDisposition ?? each.status)),
      })),
  );

/**
 * Goes by the facility that asked for the tests. Times and volume both start from this choice, so
 * they speak of the same requests.
 */
const laboratoryRequests = (call: Call, { isIn }: ReportDays) =>
  requestsOf(call)
    .by('requestingFacilityId', call.facilityId)
    .filter(({ status, requestDate }) => status !== 'cancelled' && isIn(requestDate));

const laboratoryTimes: ReportTable = (call, days) => {
  // Each test of a request becomes an entry of its own and takes the time of the whole request:
  // three tests sent out after 90 minutes give three entries of 90. Without a dispatch the time
  // stays undefined, which marks the test as pending.
  const tests = laboratoryRequests(call, days).flatMap(({ tests = [], requestDate, dispatchedAt }) =>
    tests.map(({ testName }) => ({
      test: String(testName),
      took: dispatchedAt ? Math.round(minutesBetween(requestDate, dispatchedAt)) : undefined,
    })),
  );
  return [...groupsOf(tests, ({ test }) => test)]
    .map(([test, own]) => {
      // Only undefined is dropped here, so a time of 0 minutes still counts as done. What is
      // missing from the times is pending: 8 entries with 6 times leave 2.
      const times = own.flatMap(({ took }) => took ?? []);
      const [requests, pending] = [own.length, own.length - times.length];
      const longest = times.length > 0 ? Math.max(...times) : null;
      return { test, requests, median: percentile(times, 50), longest, pending };
    })
    .sort((a, b) => b.requests - a.requests);
};

/**
 * Whatever is not marked routine counts as urgent, also a request without a priority. Requests and
 * tests differ: two requests with 3 tests and 1 test give 2 and 4.
 */
const laboratoryVolume: ReportTable = (call, days) =>
  eachDayOf(
    days,
    laboratoryRequests(call, days),
    ({ requestDate }) => requestDate,
    own => ({
      requests: own.length,
      tests: own.reduce((all, { tests = [] }) => all + tests.length, 0),
      urgent: own.filter(({ priority }) => priority !== 'routine').length,
      done: own.filter(({ dispatchedAt }) => dispatchedAt).length,
    }),
  );

/**
 * An issue without a time of notice is placed in the days by when it was entered.
 */
const medicineSafety: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn(call, 'medication-issues', pharmacyOf(call))
      .filter(({ noticedAt, createdAt }) => isIn(noticedAt ?? createdAt))
      .map(each => ({
        date: each.noticedAt,
        type: inWords(String(each.issueType)),
        medicine: each.medication,
        severity: inWords(String(each.severity)),
        ward: each.ward,
        caught: each.caughtBeforeDispensing,
        status: inWords(String(each.status)),
      })),
  );

/**
 * The daily service figures and the dispensing log share this choice, so a change here moves both
 * alike.
 */
const dispensed = (call: Call, { isIn }: ReportDays) =>
  rowsIn(call, 'dispensings', pharmacyOf(call)).filter(({ dispensedAt }) => isIn(dispensedAt));

/**
 * Patients are counted once a day. Somebody who comes on Monday and on Tuesday is in both rows, so
 * adding up this column does not give the number of people.
 */
const pharmacyService: ReportTable = (call, days) =>
  eachDayOf(
    days,
    dispensed(call, days),
    ({ dispensedAt }) => dispensedAt,
    own => ({
      dispensed: own.length,
      patients: new Set(own.map(({ patientId }) => patientId)).size,
      uncollected: own.filter(({ collectedAt }) => !collectedAt).length,
    }),
  );

/** The shelves of now, whatever days are chosen: nobody keeps those of another day. */
const pharmacyStock: ReportTable = call =>
  rowsIn<StockBatch>(call, 'pharmacy-stock', pharmacyOf(call))
    .filter(({ isActive, quantity }) => isActive && quantity > 0)
    .map(each => ({
      medicine: `${each.medicineName} ${each.strength}`,
      batch: each.batchNumber,
      expiry: each.expiryDate,
      quantity: each.quantity,
      reorderLevel: each.reorderLevel,
      value: Math.round(100 * each.quantity * each.purchasePrice) / 100,
    }))
    .sort((a, b) => a.expiry.localeCompare(b.expiry));

/**
 * Voided entries are left out. The balance is the one written in each entry and is not summed
 * again here, so leaving some out does not alter the others.
 */
const controlledDrugs: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn<ControlledLog>(call, 'controlled-logs', pharmacyOf(call))
      .filter(({ createdAt, isVoided }) => isIn(createdAt) && !isVoided)
      .map(each => ({
        date: each.createdAt,
        medicine: each.medicineName,
        movement: inWords(each.movementType),
        quantity: each.quantityDispensed,
        balance: each.runningBalance,
        patient: each.patientName,
        witness: each.witnessName,
      })),
  );

const dispensingLog: ReportTable = (call, days) =>
  newest(
    dispensed(call, days).map(each => ({
      date: each.dispensedAt,
      number: each.dispensingNumber,
      patient: each.patientName,
      medicine: each.drugName,
      quantity: each.quantityDispensed,
      by: each.dispensedByName,
      status: inWords(String(each.status)),
    })),
  );

/**
 * Cancelled studies are still among these: the register shows them with their status, while the
 * volume takes them out itself.
 */
const studies = (call: Call, { isIn }: ReportDays) =>
  rowsIn(call, 'imaging-requests').filter(({ requestedAt }) => isIn(requestedAt));
/**
 * Three states count as finished. Any other, also a missing one, makes the study pending in the
 * volume table, so a new final state has to be added here.
 */
const isDone = ({ status }: Fields) => ['reported', 'completed', 'dispatched'].includes(String(status));

const imagingVolume: ReportTable = (call, days) =>
  [
    ...groupsOf(
      studies(call, days).filter(({ status }) => status !== 'cancelled'),
      ({ modality }) => inWords(String(modality)),
    ),
  ]
    .map(([modality, own]) => {
      const done = own.filter(isDone).length;
      return { modality, requests: own.length, done, pending: own.length - done };
    })
    .sort((a, b) => b.requests - a.requests);

const imagingRegister: ReportTable = (call, days) =>
  newest(
    studies(call, days).map(each => ({
      ...person(call, each.patientId),
      date: each.requestedAt,
      number: each.requestNumber,
      study: each.studyDescription,
      priority: inWords(String(each.priority)),
      status: inWords(String(each.status)),
    })),
  );

/**
 * The second sign is the typographic minus and not the hyphen of the keyboard, so a comparison
 * with a typed "O-" fails.
 */
const GROUP: Readonly<Record<string, string>> = { POS: '+', NEG: '−' };
/** "O_POS" as "O+". */
const bloodGroup = (code: unknown) =>
  String(code ?? '').replace(/_?(POS|NEG)$/, (_, sign: string) => GROUP[sign] ?? '');

/**
 * Makes two reports from one. With isAll the days are not looked at, and donors without any
 * donation are listed too; otherwise the date of the last donation must lie in the days.
 */
const donors =
  (isAll: boolean): ReportTable =>
  (call, { isIn }) =>
    newest(
      rowsIn(call, 'blood-bank/donors')
        .filter(({ lastDonationDate }) => isAll || isIn(lastDonationDate))
        .map(each => ({
          date: each.lastDonationDate,
          number: each.donorNumber,
          phone: each.phone,
          name: `${String(each.firstName)} ${String(each.lastName)}`,
          sex: inWords(String(each.gender ?? '')),
          group: bloodGroup(each.bloodGroup),
        })),
    );

/**
 * Takes no days, as it shows the units of now. The status is worked out by unitState for the call
 * and not copied from the record. The units that expire first come first.
 */
const bloodStock: ReportTable = call =>
  rowsIn<Unit>(call, 'blood-bank/units')
    .map(each => ({
      number: each.unitNumber,
      group: bloodGroup(each.bloodGroup),
      component: inWords(each.component),
      collected: each.collectionDate,
      expires: each.expiryDate,
      status: inWords(unitState(call, each)),
    }))
    .sort((a, b) => a.expires.localeCompare(b.expires));

/**
 * The filter and the date column fall back to createdAt in the same way; were they to differ, a
 * row could show a day other than the one it was chosen by. The name from the patient's record
 * goes before the one kept with the request.
 */
const transfusions: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn(call, 'blood-bank/transfusion-requests')
      .filter(each => isIn(each.requestedAt ?? each.createdAt))
      .map(each => ({
        patient: person(call, each.patientId).patient ?? each.patientNameSnapshot,
        date: each.requestedAt ?? each.createdAt,
        units: each.unitsRequested,
        group: bloodGroup(each.bloodGroupRequired),
        component: inWords(String(each.componentRequired)),
        status: inWords(String(each.status)),
      })),
  );

/**
 * The empty defaults let a record without its unit or request through with blank columns. They
 * step in for undefined only, not for null.
 */
const bloodUsage: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn<{ bloodUnit?: Partial<Unit>; transfusionRequest?: Fields } & Fields>(call, 'blood-issue-records')
      .filter(({ issuedAt }) => isIn(issuedAt))
      .map(({ issuedAt, bloodUnit = {}, transfusionRequest = {}, status, adverseReactionNotes }) => ({
        date: issuedAt,
        unit: bloodUnit.unitNumber,
        group: bloodGroup(bloodUnit.bloodGroup),
        component: inWords(bloodUnit.component ?? ''),
        patient: person(call, transfusionRequest.patientId).patient,
        status: inWords(String(status)),
        reaction: adverseReactionNotes,
      })),
  );

/**
 * The use of theatres takes its range from a query, so the days are handed over as one. They stand
 * after the spread, and so win over dates the call itself may carry.
 */
const theatres: ReportTable = (call, { from, to }) =>
  theatreUse(call, { ...call.query, fromDate: from, toDate: to }).perTheatre.map(each => ({
    theatre: each.theatreName,
    cases: each.completedCount,
    cancelled: each.cancelledCount,
    minutes: each.bookedMinutes,
  }));

/**
 * Chosen by the planned start, so operations that never began are listed too. The minutes are the
 * real ones if both times are known, else the planned ones: booked for 60 and done from 08:00 to
 * 09:30 gives 90, but without an end it gives 60.
 */
const operations: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn(call, 'theatre-bookings')
      .filter(({ scheduledStart }) => isIn(scheduledStart))
      .map(each => ({
        ...person(call, each.patientId),
        date: each.scheduledStart,
        procedure: each.procedureNameSnapshot,
        surgeon: each.surgeonNameSnapshot,
        urgency: inWords(String(each.urgency ?? '')),
        minutes:
          each.actualStartTime && each.actualEndTime
            ? Math.round(minutesBetween(each.actualStartTime, each.actualEndTime))
            : each.durationMinutes,
        status: inWords(String(each.status)),
      })),
  );

/**
 * In years, and the limit itself is outside: 14 is still a child, 15 is not.
 */
const GROWN_UP = 15;

const childAdmissions: ReportTable = (call, days) =>
  newest(
    visitsIn(call, days, 'IPD').flatMap(stay => {
      const patient = call.table<Patient>('ehr:patients').get(stay.patientId);
      // The age on the day of admission counts, not that of today, so a child who has had a
      // birthday since does not vanish from an old report.
      const age = ageOf(patient?.dateOfBirth, new Date(stay.startedAt));
      // Without a known date of birth nobody can tell, and the stay is left out.
      if (age === undefined || age >= GROWN_UP) return [];
      return {
        ...person(call, stay.patientId),
        date: stay.startedAt,
        age,
        ward: stay.ward,
        diagnosis: stay.diagnosis,
        outcome: stay.endedAt ? inWords(String(stay.dischargeOutcome ?? 'discharged')) : 'Still here',
      };
    }),
  );

/**
 * Deliveries and maternal safety both draw on this. The day falls back to the delivery date, and
 * birthRow must use the same fallback for its date column.
 */
const birthsIn = (call: Call, { isIn }: ReportDays) =>
  rowsIn<BirthEntry>(call, 'births').filter(each => isIn(each.dateOfBirth ?? each.dateOfDelivery));

/**
 * The columns that both birth tables have in common; each of them spreads this row and adds its
 * own fields after it.
 */
const birthRow = (call: Call, each: BirthEntry): Fields => ({
  date: each.dateOfBirth ?? each.dateOfDelivery,
  // The book names only mothers who have no record of their own.
  mother: person(call, each.motherId).patient ?? each.motherName,
  number: each.registrationNumber,
  bloodLoss: each.bloodLossMl,
});

const deliveries: ReportTable = (call, days) =>
  newest(
    birthsIn(call, days).map(each => ({
      ...birthRow(call, each),
      mode: inWords(String(each.deliveryMode ?? '')),
      outcome: inWords(String(each.birthOutcome ?? each.recordType)),
      weight: each.birthWeightGrams,
    })),
  );

/**
 * In millilitres, and the limit counts as heavy: 500 is in, 499 is not.
 */
const HEAVY_LOSS = 500;

/**
 * Gives an empty text if nothing went wrong, which the caller uses to drop the birth. Several
 * findings are joined: a loss of 700 with a third-degree tear gives "Heavy bleeding, Severe tear".
 * A loss that is missing or no number fails the comparison and so is not reported. The tear may be
 * written as a word or a digit.
 */
function whatWentWrong({ recordType, bloodLossMl, perinealTear }: BirthEntry): string {
  return [
    recordType === 'stillbirth' && 'Stillbirth',
    Number(bloodLossMl) >= HEAVY_LOSS && 'Heavy bleeding',
    /third|fourth|3|4/.test(String(perinealTear)) && 'Severe tear',
  ]
    .filter(Boolean)
    .join(', ');
}

const maternalSafety: ReportTable = (call, days) =>
  newest(
    birthsIn(call, days).flatMap(each => {
      const event = whatWentWrong(each);
      return event ? { ...birthRow(call, each), event } : [];
    }),
  );

const antenatal: ReportTable = (call, { to, from }) =>
  call
    .table<Pregnancy>('ehr:pregnancies')
    .all()
    .flatMap(each => {
      // All contacts up to the last day count, also those before the first day, so the number is
      // that of the whole pregnancy so far and not of the range.
      const contacts = (each.ancVisits ?? []).filter(({ visitDate }) => visitDate <= to);
      const patient = call.table<Patient>('ehr:patients').get(each.patientId);
      if (patient?.facilityId !== call.facilityId) return [];
      // An active pregnancy is listed even without a contact. One that has ended needs a contact
      // on or after the first day; as later ones are already cut off above, that contact lies
      // within the days.
      if (each.status !== 'active' && !contacts.some(({ visitDate }) => visitDate >= from)) return [];
      // Counted to the last day of the report, not to today. A pregnancy that has ended gets no
      // gestation, as it would go on growing.
      const age = each.status === 'active' ? gestationOn(each, to) : undefined;
      return {
        ...person(call, each.patientId),
        gestation: age && `${age.weeks}w ${age.days}d`,
        due: each.estimatedDeliveryDate,
        contacts: contacts.length,
        lastContact: contacts
          .map(({ visitDate }) => visitDate)
          .sort()
          .at(-1),
      };
    })
    .sort((a, b) => String(a.due ?? '').localeCompare(String(b.due ?? '')));

/**
 * Goes by the day of admission: a child who came before the first day and is still there is not in
 * the list.
 */
const newborns: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn(call, 'nicu-admissions')
      .filter(({ admissionDate }) => isIn(admissionDate))
      .map(each => ({
        ...person(call, each.patientId),
        date: each.admissionDate,
        number: each.admissionNumber,
        weight: each.birthWeightGrams,
        reason: inWords(String(each.admissionReason ?? '')),
        weeks: each.gestationalAgeWeeks,
        status: inWords(String(each.status)),
      })),
  );

/** What a clinic has recorded in these days, by the field that tells its day. */
const records =
  (kind: string, table: string, day: string, row: (record: Fields) => Fields): ReportTable =>
  (call, { isIn }) =>
    newest(
      clinicRecords(call, kind, table)
        .filter(record => isIn(record[day]))
        .map(record => ({ patient: record.patient, mrn: record.mrn, date: record[day], ...row(record) })),
    );

/**
 * Maps the key of a report to its maker. Some keys share one kind of table, such as the two for
 * physiotherapy. For records, the third argument names the field that both chooses the row and
 * fills its date; it is a plain string, so the types do not notice a misspelt one.
 */
export const departmentTables: Readonly<Record<string, ReportTable>> = {
  'ed-stats': emergencyStatistics,
  'ed-wait-analysis': emergencyWaits,
  'ed-triage-tally': triageTally,
  'icu-occupancy': intensiveBeds,
  'icu-outcomes': intensiveOutcomes,
  'lab-tat': laboratoryTimes,
  'lab-volume': laboratoryVolume,
  'pharmacy-safety': medicineSafety,
  'pharmacy-service': pharmacyService,
  'pharmacy-stock': pharmacyStock,
  'pharmacy-cd-register': controlledDrugs,
  'pharmacy-dispense-log': dispensingLog,
  'radiology-volume': imagingVolume,
  'radiology-register': imagingRegister,
  'blood-donors': donors(false),
  'blood-donor-register': donors(true),
  'blood-inventory': bloodStock,
  'blood-transfusions': transfusions,
  'blood-usage-register': bloodUsage,
  'surgery-utilisation': theatres,
  'surgery-outcomes': operations,
  'paed-admissions': childAdmissions,
  'maternity-delivery': deliveries,
  'maternity-antenatal': antenatal,
  'maternity-safety': maternalSafety,
  'nicu-admissions': newborns,
  'physio-sessions': clinicRegister('physiotherapy'),
  'physio-register': clinicRegister('physiotherapy'),
  'dental-procedures': records('dental', 'dental-entries', 'recordedAt', ({ toothNumber, kind, code }) => ({
    tooth: toothNumber,
    kind: inWords(String(kind)),
    code: inWords(String(code)),
  })),
  'dental-register': clinicRegister('dental'),
  'eye-procedures': records('ophthalmology', 'eye-surgery', 'doneOn', each => ({
    procedure: each.procedure,
    eye: each.eye,
    status: inWords(String(each.status)),
    before: each.preOpVa,
    after: each.postOpVa,
  })),
  'eye-register': clinicRegister('ophthalmology'),
  'ent-procedures': records('ent', 'ent-exams', 'examinedOn', ({ diagnosis }) => ({ diagnosis })),
  'ent-register': clinicRegister('ent'),
  'mental-health': clinicRegister('mental_health'),
  'psych-register': clinicRegister('mental_health'),
  'oncology-registry': records('oncology', 'tumours', 'diagnosisDate', each => ({
    site: each.topography,
    morphology: each.morphology,
    stage: each.stage,
    state: inWords(String(each.diseaseStatus ?? '')),
  })),
  'hiv-art': clinicRegister('hiv'),
  'sti-report': clinicRegister('sti'),
  'general-ncd': clinicRegister('general_ncd', hasChronicIllness),
};
