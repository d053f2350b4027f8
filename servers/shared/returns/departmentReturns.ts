import { dateOnly } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { refuse } from '../../kit/answers';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import type { Patient } from '../../sample/patients';
import type { Department } from '../../sample/places';
import { lastSeenOf } from '../departmentPatients';
import { enrolmentsOf } from '../enrolments';
import { requestsOf } from '../laboratory';
import { groupsOf, mean, minutesBetween, type ReportDays } from '../reports/days';
import { eyeOperations } from './careReturns';
import { byAge, personAt, ranked, sexOf, uniquePatients } from './people';
import { visitsFor } from './visitReturns';

/** The department that is asked about, else those of a kind. */
function departmentsAsked(call: Call, module: string): string[] {
  const { departmentId } = call.query;
  const here = call.table<Department>('ehr:departments').by('facilityId', call.facilityId);
  if (departmentId && !here.some(({ _id }) => _id === departmentId))
    refuse(404, 'There is no such department here');
  return here
    .filter(({ _id, specialtyModule }) => (departmentId ? _id === departmentId : specialtyModule === module))
    .map(({ _id }) => _id);
}

/** Everybody whom a clinic has seen, by their last visit. */
export function clinicVisits(call: Call, days: ReportDays, module: string): Fields {
  const own = departmentsAsked(call, module);
  const seen = own
    .flatMap(id => enrolmentsOf(call).by('departmentId', id))
    .map(each => Object.assign({}, each, { lastSeenAt: lastSeenOf(call, each) }))
    .filter(({ lastSeenAt }) => days.isIn(lastSeenAt));
  const people = seen.map(each => personAt(call, each.patientId, each.lastSeenAt));
  const newVisits = seen.filter(({ enrolledAt }) => days.isIn(enrolledAt)).length;
  return {
    totals: {
      totalVisits: seen.length,
      uniquePatients: uniquePatients(seen),
      newVisits,
      followUpVisits: seen.length - newVisits,
    },
    byAgeGroup: byAge(people).map(({ total, ...row }) => ({
      ...row,
      other: total - row.male - row.female,
      total,
    })),
    byGender: ranked(people, ({ sex }) => inWords(sex), 'gender'),
  };
}

interface DentalEntry {
  _id: string;
  enrolmentId: string;
  kind: string;
  code: string;
  status?: string;
  recordedAt: string;
}

export function dentalMonth(call: Call, days: ReportDays): Fields {
  const own = departmentsAsked(call, 'dental');
  const entries = call
    .table<DentalEntry>('ehr:dental-entries')
    .all()
    .filter(
      ({ enrolmentId, recordedAt }) =>
        days.isIn(recordedAt) && own.includes(enrolmentsOf(call).get(enrolmentId)?.departmentId ?? ''),
    );
  const findings = entries.filter(({ kind }) => kind === 'finding');
  const work = groupsOf(
    entries.filter(({ kind }) => kind !== 'finding'),
    ({ code }) => inWords(code),
  );
  const conditions = ranked(findings, ({ code }) => inWords(code), 'category', 'cases');
  return {
    ...clinicVisits(call, days, 'dental'),
    byDiagnosisCategory: conditions,
    procedures: [...work].map(([procedure, all]) => ({
      procedure,
      completed: all.filter(({ status }) => status !== 'planned').length,
      planned: all.filter(({ status }) => status === 'planned').length,
    })),
  };
}

export function eyeActivity(call: Call, days: ReportDays): Fields {
  const own = departmentsAsked(call, 'ophthalmology');
  // What was done in a theatre is of no clinic.
  const operations = eyeOperations(call, days).filter(
    ({ enrolmentId }) =>
      !enrolmentId || own.includes(enrolmentsOf(call).get(enrolmentId)?.departmentId ?? ''),
  );
  const procedures = ranked(operations, ({ procedure }) => procedure, 'procedure');
  return { ...clinicVisits(call, days, 'ophthalmology'), topDiagnoses: [], procedures };
}

const REGISTERED = /^(A1[5-9]|A30)/;
const isLeprosy = (code: string) => code.startsWith('A30');

/** Who is treated, by name: for those who may open these patients' records. */
export function tuberculosisRegister(call: Call, days: ReportDays): Fields {
  const visits = visitsFor(call, days, REGISTERED);
  const leprosy = visits.filter(({ icdCode }) => isLeprosy(icdCode)).length;
  return {
    summary: {
      totalTBCases: visits.length - leprosy,
      totalLeprosyCases: leprosy,
      uniquePatients: uniquePatients(visits),
    },
    byType: ranked(visits, ({ diagnosis }) => diagnosis, 'type', 'cases'),
    patients: visits.map(({ patientId, startedAt, icdCode, diagnosis, type }) => {
      const patient = call.table<Patient>('ehr:patients').get(patientId);
      return {
        patientName: patient?.fullName,
        veltoId: patient?.veltoId,
        gender: inWords(sexOf(patient?.gender)),
        // Who came without a name has none yet.
        dateOfBirth: dateOnly(patient?.dateOfBirth),
        visitDate: days.dayOf(startedAt),
        icdCode,
        diagnosisText: diagnosis,
        visitType: type,
        setting: type === 'IPD' ? 'Inpatient' : 'Outpatient',
      };
    }),
  };
}

interface Booking {
  _id: string;
  facilityId: string;
  scheduledStart: string;
  status: string;
  urgency?: string;
  isEmergency?: boolean;
  procedureNameSnapshot?: string;
  surgeonNameSnapshot?: string;
  specialty?: string;
  inTheatreTime?: string;
  outOfTheatreTime?: string;
}

export function theatreAudit(call: Call, days: ReportDays): Fields {
  const bookings = call
    .table<Booking>('ehr:theatre-bookings')
    .by('facilityId', call.facilityId)
    .filter(({ scheduledStart }) => days.isIn(scheduledStart));
  const having = (status: string) => bookings.filter(each => each.status === status).length;
  const took = bookings.flatMap(({ inTheatreTime, outOfTheatreTime }) =>
    inTheatreTime && outOfTheatreTime ? [minutesBetween(inTheatreTime, outOfTheatreTime)] : [],
  );
  return {
    totals: {
      totalBookings: bookings.length,
      completed: having('completed'),
      cancelled: having('cancelled'),
      emergencies: bookings.filter(({ isEmergency }) => isEmergency).length,
      avgDurationMinutes: mean(took),
    },
    bySpecialty: ranked(bookings, ({ specialty = 'Surgery' }) => inWords(specialty), 'specialty'),
    byStatus: ranked(bookings, ({ status }) => inWords(status), 'status'),
    byUrgency: ranked(bookings, ({ urgency = 'elective' }) => inWords(urgency), 'urgency'),
    topProcedures: ranked(bookings, each => each.procedureNameSnapshot ?? '', 'procedure').slice(0, 20),
  };
}

const TISSUE = /histo|biops|cytolog|tissue/i;

export function specimensMonth(call: Call, days: ReportDays): Fields {
  const specimens = requestsOf(call)
    .by('requestingFacilityId', call.facilityId)
    .filter(({ status, requestDate }) => status !== 'cancelled' && days.isIn(requestDate))
    .flatMap(request =>
      (request.tests ?? [])
        .filter(({ testName }) => TISSUE.test(String(testName)))
        .map(({ testName }) => ({ request, testName: String(testName) })),
    );
  const done = specimens.filter(({ request }) => request.dispatchedAt);
  const took = done.map(({ request }) => minutesBetween(request.requestDate, request.dispatchedAt) / 60);
  return {
    totals: {
      totalSpecimens: specimens.length,
      processed: done.length,
      pending: specimens.length - done.length,
      avgTurnaroundHours: mean(took, 1),
    },
    byStatus: ranked(specimens, ({ request }) => inWords(String(request.status)), 'status'),
    byType: ranked(specimens, ({ testName }) => testName, 'type'),
  };
}
