import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import { groupsOf } from '#servers/shared/reports/days';
import { cases } from '#servers/shared/surveillance/figures';
import { addDays, periodOf } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { eventsOf, levelOf } from '#servers/shared/surveillance/scope';

const AREA_FIELDS = {
  country: 'countryCode',
  region: 'regionCode',
  district: 'districtCode',
  facility: 'facilityId',
} as const;

/** The first day of the day, week or month that a day lies in. */
const STARTS: Record<string, (day: string) => string> = {
  daily: day => day,
  weekly: day => addDays(day, -((new Date(day).getUTCDay() + 6) % 7)),
  monthly: day => `${day.slice(0, 7)}-01`,
};

/** The last day of a period that begins on a day. */
const ENDS: Record<string, (start: string) => string> = {
  daily: start => start,
  weekly: start => addDays(start, 6),
  monthly: start => addDays(`${addDays(start, 31).slice(0, 7)}-01`, -1),
};

function aggregatesOf(call: Call) {
  const {
    periodType = 'weekly',
    geographyLevel: asked = 'district',
    geographyCode,
    programCode,
    indicatorCode,
  } = call.query;
  const startOf = STARTS[periodType] ?? refuse(400, 'periodType is daily, weekly or monthly');
  const fieldOf = (level: string) =>
    AREA_FIELDS[level as keyof typeof AREA_FIELDS] ?? refuse(400, 'There is no such level');
  const askedField = fieldOf(asked);
  const geographyLevel = levelOf(call, asked);
  const field = fieldOf(geographyLevel);
  const { from, to } = periodOf(call, 90);
  const wanted = eventsOf(call, from, to).filter(
    event =>
      (!programCode || event.programCode === programCode) &&
      (!indicatorCode || event.indicatorCode === indicatorCode) &&
      (!geographyCode || event[askedField] === geographyCode),
  );
  const groups = groupsOf(wanted, event =>
    [startOf(event.eventDate), event.programCode, event.indicatorCode, event[field]].join('|'),
  );
  const refreshedAt = new Date().toISOString();
  return [...groups]
    .map(([key, events]) => {
      const [periodStart = '', program, indicator, code] = key.split('|');
      return {
        _id: key,
        periodType,
        periodStart,
        programCode: program,
        indicatorCode: indicator,
        geographyLevel,
        geographyCode: code,
        countValue: cases(events),
        refreshedAt,
      };
    })
    .sort((a, b) => b.periodStart.localeCompare(a.periodStart) || a._id.localeCompare(b._id));
}

/** What the reports of the facilities come to, by period, programme and area. */
export default surveillance(serve => {
  serve('getAggregates', call => paged(aggregatesOf(call), call.query, { limit: 25 }));
  serve('getFhirExport', call => {
    const rows = aggregatesOf(call).slice(0, Number(call.query.limit) || 500);
    // The Bundle itself: whatever stood around it would be no FHIR.
    return answer({
      resourceType: 'Bundle',
      // The one kind of Bundle that may tell a total.
      type: 'searchset',
      timestamp: new Date().toISOString(),
      total: rows.length,
      entry: rows.map(({ _id, ...row }) => ({
        resource: {
          resourceType: 'MeasureReport',
          status: 'complete',
          type: 'summary',
          measure: `https://velto.example/Measure/${row.indicatorCode}`,
          date: row.refreshedAt,
          reporter: { identifier: { value: row.geographyCode } },
          // Without its last day a week would read as one that goes on.
          period: { start: row.periodStart, end: ENDS[row.periodType]?.(row.periodStart) },
          group: [{ population: [{ count: row.countValue }] }],
        },
      })),
    });
  });
});
