/*
 * Gives the list of alert rules: some written out by hand, and one for diarrhoea in each area of
 * Papua New Guinea. The inner function fills in the defaults, and whatever a rule passes itself
 * wins over them. The number makes the id, so no two rules may share one; the 22 generated rules
 * take 20 to 41.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { AREAS } from './areas';
import { greenwichDay } from './days';

export interface AlertRuleRow {
  indicatorId: string;
  countryCode: string;
  geographyLevel: string;
  geographyCode?: string | null;
  severity: string;
  thresholdValue?: number | null;
  thresholdPercent?: number | null;
  baselineWindowDays: number;
  seasonalWindowWeeks: number;
  useSeasonalAdjustment: boolean;
  isEnabled: boolean;
  suppression?: {
    enabled: boolean;
    startDate?: string | null;
    endDate?: string | null;
    plannedEventLabel?: string | null;
    reason?: string | null;
  };
}

/** Two of them are silent: one for a fortnight, one since somebody forgot to say until when. */
export function alertRules(sample: Sample): (AlertRuleRow & { _id: string })[] {
  // The country is found through the area's code, so 'TUA' gives WS. A whole country or a region
  // such as 'MOMASE' is no area and falls back to PG. The number also sets the age: rule 1 dates
  // from 199 days ago, rule 60 from 140.
  const rule = (
    number: number,
    indicator: string,
    place: [level: string, code?: string],
    more: Partial<AlertRuleRow>,
  ) => ({
    _id: sampleId('alert rule', number),
    indicatorId: sampleId('surveillance indicator', indicator),
    countryCode: AREAS.find(area => area.code === place[1])?.countryCode ?? 'PG',
    geographyLevel: place[0],
    ...(place[1] && { geographyCode: place[1] }),
    severity: 'alert',
    baselineWindowDays: 30,
    seasonalWindowWeeks: 52,
    useSeasonalAdjustment: true,
    isEnabled: true,
    createdAt: sample.time(-200 + number, 10),
    ...more,
  });
  // Fourteen days with both ends counted, from two days ago to eleven days ahead.
  const campaign = {
    enabled: true,
    startDate: greenwichDay(sample, -2),
    endDate: greenwichDay(sample, 11),
    plannedEventLabel: 'Clean water campaign',
    reason: 'More people are asked about it',
  };
  // Eastern Highlands has two rules for diarrhoea: number 5 at 100 percent, suppressed by the
  // campaign, and the generated number 22 at 300 percent, which is not.
  return [
    rule(1, 'MEASLES', ['country'], { thresholdValue: 1, severity: 'critical' }),
    rule(2, 'DENGUE', ['district', 'MPL'], { thresholdValue: 25, severity: 'critical' }),
    rule(3, 'DENGUE', ['district', 'NCD'], { thresholdPercent: 100 }),
    rule(4, 'FLU', ['country'], { thresholdPercent: 60, severity: 'watch' }),
    rule(5, 'DIARRHOEA', ['district', 'EHG'], { thresholdPercent: 100, suppression: campaign }),
    rule(6, 'TB', ['region', 'MOMASE'], {
      thresholdPercent: 150,
      useSeasonalAdjustment: false,
      suppression: { enabled: true, reason: 'The laboratory moves' },
    }),
    rule(7, 'FEBRILE', ['region', 'ISLANDS'], { thresholdPercent: 150, isEnabled: false }),
    ...AREAS.filter(area => area.countryCode === 'PG').map((area, at) =>
      rule(20 + at, 'DIARRHOEA', ['district', area.code], { thresholdPercent: 300, severity: 'watch' }),
    ),
    rule(60, 'FLU', ['district', 'TUA'], { thresholdPercent: 100, severity: 'watch' }),
  ];
}
