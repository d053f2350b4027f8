/*
 * Lays out six report templates, the reports made from them over the last eight periods, and the
 * people who receive them. Reports refer to their template by id, and templates are built anew on
 * each call, so the two match only because the id is derived from the template's name. Periods are
 * worked out as day offsets from today and turned into dates at the very end. No figures are put
 * in here: csvData stays unset.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { greenwichDay } from './days';

export interface ReportTemplateRow {
  _id: string;
  name: string;
  category: string;
  description: string;
  /**
   * Either 'weekly' or 'monthly' here; periodsBefore treats whatever is not 'weekly' as monthly.
   */
  frequency: string;
  /** All programmes where none is named. */
  programCodes?: string[];
  geographyLevel: string;
  includeCsv: boolean;
  includeExcel: boolean;
  tags?: string[];
}

export interface ReportRow {
  _id: string;
  templateId: string;
  countryCode: string;
  frequency: string;
  /**
   * First and last day both belong to the period, so a week runs from a Monday to the Sunday six
   * days later.
   */
  periodStart: string;
  periodEnd: string;
  status: string;
  /**
   * Present only while the status is 'generating', just as generatedAt is only there once it is
   * 'generated'.
   */
  progress?: number;
  generatedAt?: string;
  createdAt: string;
  /** What the paper said when it was made; those of the sample are worked out from the sample's events. */
  csvData?: string;
}

/**
 * The order matters: reports looks at positions 4 and 5, tuberculosis and all programmes, to leave
 * their newest report unfinished, and the position also sets the minute at which a report was
 * made.
 */
const TEMPLATES: [name: string, category: string, frequency: string, codes: string[], description: string][] =
  [
    ['Communicable diseases', 'Outbreak', 'weekly', ['COMMUNICABLE'], 'Notifiable diseases by district'],
    ['Dengue', 'Outbreak', 'weekly', ['DENGUE'], 'Suspected and confirmed cases by district'],
    [
      'Mother and child',
      'MCH',
      'weekly',
      ['MCH', 'IMMUNIZATION'],
      'Antenatal visits and vaccinated children',
    ],
    ['Non-communicable diseases', 'NCD', 'monthly', ['NCD'], 'Consultations for diabetes and hypertension'],
    ['Tuberculosis', 'Communicable', 'monthly', ['TB'], 'New patients of the programme by district'],
    ['All programmes by facility area', 'Coverage', 'monthly', [], 'Every indicator by district'],
  ];

/**
 * A new name gives a template a new id, and with it new ids for its reports.
 */
export const templates = (): ReportTemplateRow[] =>
  TEMPLATES.map(([name, category, frequency, programCodes, description]) => ({
    _id: sampleId('report template', name),
    name,
    category,
    description,
    frequency,
    programCodes: programCodes.length > 0 ? programCodes : undefined,
    geographyLevel: 'district',
    includeCsv: true,
    includeExcel: true,
    tags: category === 'Outbreak' ? ['Notifiable'] : undefined,
  }));

/** Mondays to Sundays and whole months before today, the newest first, as days from today. */
function periodsBefore(sample: Sample, frequency: string, count: number) {
  // Midnight in UTC, so that the UTC getters below and the differences in whole days agree with
  // the date.
  const today = new Date(`${greenwichDay(sample)}T00:00:00Z`);
  if (frequency === 'weekly') {
    // A Sunday counts as 7, not 0, because the week that ends today is not over yet. On a
    // Wednesday this is -3, and the newest period runs from -9 to -3.
    const sunday = -(today.getUTCDay() || 7);
    return Array.from({ length: count }, (_, at) => [sunday - 7 * at - 6, sunday - 7 * at] as const);
  }
  return Array.from({ length: count }, (_, at) => {
    // A month below zero rolls into the year before: in January the newest period starts on 1
    // December.
    const first = Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - 1 - at, 1);
    // Day 0 is the last day of the month before, whatever its length.
    const last = Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - at, 0);
    const offset = (time: number) => Math.round((time - today.getTime()) / 86_400_000);
    return [offset(first), offset(last)] as const;
  });
}

/**
 * Two countries, six templates and eight periods make 96 reports. Only the newest period, at 0,
 * can be other than 'generated'.
 */
export const reports = (sample: Sample): ReportRow[] =>
  ['PG', 'WS'].flatMap(countryCode =>
    templates().flatMap(({ _id: templateId, frequency }, index) =>
      periodsBefore(sample, frequency, 8).map(([first, last], at) => {
        // One is being made, and one is still to come.
        const status =
          at > 0 ? 'generated' : index === 4 ? 'generating' : index === 5 ? 'scheduled' : 'generated';
        // Made in the night after the last day of the period, one minute apart from template to
        // template.
        const made = soFar(sample.time(Math.min(last + 1, 0), 1, 30 + index));
        return {
          _id: sampleId('surveillance report', `${countryCode} ${templateId} ${at}`),
          templateId,
          countryCode,
          frequency,
          periodStart: greenwichDay(sample, first),
          periodEnd: greenwichDay(sample, last),
          status,
          ...(status === 'generating' && { progress: 62 }),
          ...(status === 'generated' && { generatedAt: made }),
          createdAt: made,
        };
      }),
    ),
  );

const PEOPLE = [
  ['Dr Paul Hiri', 'director@publichealth.example', 'Weekly'],
  ['Morobe Provincial Health Authority', 'surveillance@morobe.example', 'Weekly'],
  ['Regional Surveillance Network', 'weekly@network.example', 'Weekly'],
  ['Naomi Pok', 'naomi.pok@publichealth.example', 'Monthly'],
] as const;

/**
 * The address is the key of the id, so it has to differ from one recipient to the next.
 */
export const recipients = (): object[] =>
  PEOPLE.map(([name, email, frequency]) => ({
    _id: sampleId('report recipient', email),
    countryCode: 'PG',
    name,
    email,
    frequency,
  }));
