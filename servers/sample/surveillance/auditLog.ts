/*
 * Makes up 180 entries of an audit log and two records of data breaches. Each entry draws an act
 * and a person and, unless it concerns authentication, one of the first thirty facilities. Its
 * time follows from its position, thirteen entries to a day, going back from today. The facilities
 * must be in the sample first.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { greenwichDay } from './days';
import type { ReportingFacility } from './facilities';

/**
 * The fourth part is spread over the finished entry, so it can add fields or replace those set
 * before.
 */
type Act = [action: string, module: string, resourceType: string, more?: object];

/**
 * An act listed twice is twice as likely: a successful login has two chances in fifteen.
 */
const ACTS: Act[] = [
  ['LOGIN_SUCCESS', 'Authentication', 'SurveillanceUser'],
  ['LOGIN_SUCCESS', 'Authentication', 'SurveillanceUser'],
  ['LOGIN_FAILED', 'Authentication', 'SurveillanceUser', { actionStatus: 'Failed' }],
  ['LOGOUT', 'Authentication', 'SurveillanceUser'],
  [
    'PATIENT_VIEWED',
    'Patient Management',
    'SurveillancePatient',
    { patientName: 'Mary Aiyo', visitType: 'OPD' },
  ],
  [
    'PATIENT_VIEWED',
    'Patient Management',
    'SurveillancePatient',
    { patientName: 'Tom Bira', visitType: 'IPD' },
  ],
  ['REPORT_GENERATED', 'Reports', 'SurveillanceReport'],
  ['REPORT_EXPORTED', 'Reports', 'SurveillanceReport'],
  ['ALERT_CREATED', 'Alert Management', 'SurveillanceAlert'],
  ['ALERT_ACKNOWLEDGED', 'Alert Management', 'SurveillanceAlert'],
  ['STOCK_SYNCED', 'General', 'PharmacyStock'],
  ['AGGREGATE_GENERATED', 'Aggregate Data', 'SurveillanceAggregate'],
  ['CONFLICT_CREATED', 'Data Quality', 'SurveillancePmiReview'],
  [
    'USER_UPDATED',
    'Authentication',
    'SurveillanceUser',
    { changes: [{ field: 'Role', oldValue: 'Viewer', newValue: 'Analyst' }] },
  ],
  [
    'EVENT_UPDATED',
    'Surveillance',
    'SurveillanceEvent',
    { actionDescription: 'Corrected the count of an event' },
  ],
];
const PEOPLE = ['Esther Lavo', 'Paul Warom', 'Ruth Gabi', 'Jacob Yalu'];

/** Two weeks of what people and sources did on the surveillance server. */
export function auditLog(sample: Sample): object[] {
  const dice = sample.dice('surveillance audit');
  // Taken in the order of the rows, so a change in that order changes which facilities appear.
  const places = sample.rows<ReportingFacility>('surveillance/facilities').slice(0, 30);
  return Array.from({ length: 180 }, (_, at) => {
    const [action, module, resourceType, more] = dice.pick(ACTS);
    const name = dice.pick(PEOPLE);
    // Without a place the four facility fields are left out altogether.
    const place = module === 'Authentication' ? undefined : dice.pick(places);
    // A failed login has no performedByName, since nobody was identified. The drawn name shows
    // only in the payload, as the lower-case first name in the email.
    const isFailed = action === 'LOGIN_FAILED';
    // Position 30 falls two days ago at hour 5, and the last one, 179, thirteen days ago at hour
    // 11. A time still to come moves back fourteen days, one day beyond the oldest regular entry,
    // so it shares no day with the others. The minute is passed in so that the check and the
    // result use the same one.
    const actedAt = (minute: number) => {
      const time = (later: number) => sample.time(later - Math.floor(at / 13), 1 + (at % 13), minute);
      // In the morning nobody has done what is still to come.
      return Date.parse(time(0)) > Date.now() ? time(-14) : time(0);
    };
    // The act's own fields come last on purpose: that is how 'Failed' replaces 'Success'. Sessions
    // are drawn from only forty numbers, so several entries share one. The fields draw in the
    // order written, and moving one changes the sample.
    return {
      _id: sampleId('surveillance audit', at),
      countryCode: 'PG',
      action,
      module,
      resourceType,
      resourceId: sampleId(resourceType, at),
      actionStatus: 'Success',
      ...(!isFailed && { performedByName: name }),
      ipAddress: `10.20.${dice.int(0, 9)}.${dice.int(2, 250)}`,
      device: 'Velto desktop, Windows 11',
      sessionId: sampleId('surveillance session', dice.int(1, 40)),
      payloadJson: isFailed
        ? { email: `${name.split(' ')[0]?.toLowerCase()}@velto.example`, attempts: dice.int(1, 4) }
        : {},
      ...(place && {
        facilityId: place._id,
        facilityName: place.name,
        facilityType: place.facilityType,
        location: place.districtName,
      }),
      createdAt: actedAt(dice.int(0, 59)),
      ...more,
    };
  });
}

/** Two that were declared before. */
export const breaches = (sample: Sample): object[] => [
  {
    _id: sampleId('surveillance breach', 1),
    countryCode: 'PG',
    breachType: 'Lost or stolen device',
    severity: 'high',
    discoveredAt: greenwichDay(sample, -41),
    facility: 'Lae General Hospital',
    location: 'Morobe',
    dataCategories: ['patient_identifiers', 'clinical_records'],
    affectedRecords: 212,
    recordsType: 'Patient records',
    dataSensitivityLevel: 'Highly confidential',
    scopeDescription: 'Outpatients of one clinic, March to November',
    incidentDescription: 'A tablet was taken from a vehicle. It was locked, and erased the next morning.',
    containmentStatus: 'Contained',
    actionInitiatedDate: greenwichDay(sample, -40),
    actionsTaken: 'Device erased, patients informed, police report 1182.',
    declaredByName: 'Ruth Gabi',
    createdAt: sample.time(-40, 3, 20),
  },
  {
    _id: sampleId('surveillance breach', 2),
    countryCode: 'PG',
    breachType: 'Sent to the wrong recipient',
    severity: 'low',
    discoveredAt: greenwichDay(sample, -12),
    facility: 'Ministry of Health',
    location: 'National Capital District',
    dataCategories: ['surveillance_aggregates'],
    affectedRecords: 0,
    recordsType: 'Aggregated figures',
    dataSensitivityLevel: 'Internal',
    scopeDescription: 'The weekly figures of one province',
    incidentDescription: 'The weekly report went to a former recipient.',
    containmentStatus: 'Contained',
    actionInitiatedDate: greenwichDay(sample, -12),
    actionsTaken: 'Recipient removed; asked to delete the message.',
    declaredByName: 'Esther Lavo',
    createdAt: sample.time(-12, 5, 2),
  },
];
