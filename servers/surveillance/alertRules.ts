import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import type { Fields as Row } from '#servers/kit/table';
import { type AlertRuleRow, alertRules } from '#servers/sample/surveillance/alertRules';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import { AREAS, COUNTRY_NAMES, REGIONS } from '#servers/sample/surveillance/areas';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { groupsOf } from '#servers/shared/reports/days';
import { cases } from '#servers/shared/surveillance/figures';
import { addDays, greenwichToday } from '#servers/shared/surveillance/period';
import { type IndicatorRow, indicatorsOf, programmesOf } from '#servers/shared/surveillance/programmes';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, maySee } from '#servers/shared/surveillance/scope';

const roles = SURVEILLANCE_RIGHTS.decide;
/** The gravest first. */
const GRAVITY = ['critical', 'alert', 'watch'];
const gravityOf = ({ severity }: { severity: string }) => GRAVITY.indexOf(severity) + 1 || GRAVITY.length + 1;
const LEVELS = ['country', 'region', 'district', 'facility'];

/** Where a rule looks: region and district of its place, and what people call it. */
function placeOf(call: Call, { geographyLevel, geographyCode, countryCode }: AlertRuleRow) {
  const code = geographyCode ?? '';
  if (geographyLevel === 'region')
    return {
      regionCode: code,
      districtCode: '',
      _id: '',
      name: REGIONS.find(each => each.code === code)?.name,
    };
  if (geographyLevel === 'district') {
    const area = AREAS.find(each => each.code === code);
    return { regionCode: area?.regionCode ?? '', districtCode: code, _id: '', name: area?.name };
  }
  if (geographyLevel === 'facility') {
    const facility = call.table<ReportingFacility>('facilities').get(code);
    return facility && { ...facility, name: facility.name };
  }
  return { regionCode: '', districtCode: '', _id: '', name: COUNTRY_NAMES[countryCode] };
}

const dayText = (day: string) =>
  new Date(day).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });

const FIELDS = { region: 'regionCode', district: 'districtCode', facility: 'facilityId' } as const;
const isWithin =
  ({ geographyLevel, geographyCode }: AlertRuleRow) =>
  (event: SurveillanceEventRow) => {
    const field = FIELDS[geographyLevel as keyof typeof FIELDS];
    return !field || event[field] === geographyCode;
  };

const isSilent = ({ suppression }: AlertRuleRow, day: string) =>
  suppression?.enabled === true &&
  (!suppression.startDate || suppression.startDate <= day) &&
  (!suppression.endDate || suppression.endDate >= day);

/** What a form sends, as a rule is kept: its suppression stands in a record of its own, and null takes a value back. */
function changesOf(body: Row, before?: AlertRuleRow): Row {
  const { suppressionEnabled, suppressionStartDate, suppressionEndDate, plannedEventLabel, ...others } = body;
  const { suppressionReason, ...rule } = others;
  const own = Object.fromEntries(Object.entries(rule).map(([name, value]) => [name, value ?? undefined]));
  if (suppressionEnabled === undefined) return own;
  const suppression = suppressionEnabled
    ? {
        enabled: true,
        startDate: suppressionStartDate,
        endDate: suppressionEndDate,
        plannedEventLabel,
        reason: suppressionReason,
      }
    : { ...before?.suppression, enabled: false };
  return { ...own, suppression };
}

function check(call: Call, rule: AlertRuleRow): void {
  if (!indicatorsOf(call).some(each => each._id === rule.indicatorId))
    refuse(400, 'This indicator does not exist any more');
  if (!LEVELS.includes(rule.geographyLevel)) refuse(400, 'Choose a level');
  if (rule.geographyLevel !== 'country' && !rule.geographyCode)
    refuse(400, `Choose the ${rule.geographyLevel} that this rule watches`);
  if (rule.thresholdValue == null && rule.thresholdPercent == null) refuse(400, 'A rule needs a threshold');
  const place = placeOf(call, rule);
  if (!place) refuse(400, 'This facility does not exist');
  if (!maySee(call, place)) refuse(403, 'This rule watches more than your area');
}

/** The rules by which alerts are raised, and their evaluation. */
export default surveillance((serve, server) => {
  server.sample('alert-rules', alertRules);
  const tableOf = (call: Call) => call.table<AlertRuleRow>('alert-rules');
  const rulesOf = (call: Call) => {
    const country = countryOf(call);
    return tableOf(call)
      .all()
      .filter(rule => {
        const place = placeOf(call, rule);
        const isNational = rule.geographyLevel === 'country';
        return rule.countryCode === country && (isNational || (place !== undefined && maySee(call, place)));
      });
  };
  const shown = (call: Call, rule: AlertRuleRow) => {
    const indicator = call.table<IndicatorRow>('indicators').get(rule.indicatorId);
    const program = programmesOf(call).find(each => each._id === indicator?.programId);
    return {
      ...rule,
      indicator: indicator && {
        id: indicator._id,
        name: indicator.name,
        code: indicator.code,
        program: program && { name: program.name, code: program.code },
      },
    };
  };

  serve('getAlertRules', call => {
    const { severity, isEnabled } = call.query;
    const rows = rulesOf(call).filter(
      rule =>
        (!severity || rule.severity === severity) && (!isEnabled || String(rule.isEnabled) === isEnabled),
    );
    return paged(rows, call.query, { show: rule => shown(call, rule), limit: 25 });
  });
  serve(
    'createAlertRule',
    call => {
      const usual = {
        countryCode: countryOf(call),
        baselineWindowDays: 30,
        seasonalWindowWeeks: 52,
        useSeasonalAdjustment: true,
        isEnabled: true,
      };
      const rule = { ...usual, ...changesOf(call.body) } as unknown as AlertRuleRow;
      check(call, rule);
      logAct(call, 'ALERT_RULE_CREATED', { module: 'Alert Management', resourceType: 'AlertRule' });
      return answer({ success: true, data: shown(call, tableOf(call).add(rule)) }, 201);
    },
    { roles },
  );
  serve(
    'updateAlertRule',
    call => {
      const before = tableOf(call).need(call.params.id);
      const changes = changesOf(call.body, before);
      check(call, { ...before, ...changes });
      logAct(call, 'ALERT_RULE_UPDATED', { module: 'Alert Management', resourceId: before._id });
      return shown(call, tableOf(call).update(before._id, changes));
    },
    { roles },
  );
  serve(
    'deleteAlertRule',
    call => {
      const { _id, ...rule } = tableOf(call).need(call.params.id);
      const place = placeOf(call, rule);
      if (place && !maySee(call, place)) refuse(403, 'This rule watches more than your area');
      tableOf(call).remove(_id);
      logAct(call, 'ALERT_RULE_DELETED', { module: 'Alert Management', resourceId: _id });
      return answer({ success: true });
    },
    { roles },
  );

  serve(
    'evaluateAlerts',
    call => {
      const today = greenwichToday();
      // The last day that is over: of today the reports are still coming in.
      const day = addDays(today, -1);
      const events = [
        ...call.table('events').between('eventDate', `${addDays(day, -91)}~`, `${day}~`),
      ].filter(event => !event.duplicateOf) as unknown as SurveillanceEventRow[];
      const byIndicator = groupsOf(events, event => event.indicatorCode);
      const alerts = call.table<AlertRow>('alerts');
      // Of one day and place the gravest alert is told: a milder one must not keep it back.
      const known = new Map<string, number>();
      const note = (key: string, gravity: number) =>
        known.set(key, Math.min(gravity, known.get(key) ?? gravity));
      for (const each of alerts.all())
        note([each.indicatorCode, each.geographyCode, each.observedDate].join(), gravityOf(each));
      let alertsGenerated = 0;
      for (const rule of rulesOf(call).sort((a, b) => gravityOf(a) - gravityOf(b))) {
        const indicator = call.table<IndicatorRow>('indicators').get(rule.indicatorId);
        const place = placeOf(call, rule);
        if (!rule.isEnabled || isSilent(rule, today) || !indicator || !place) continue;
        const own = (byIndicator.get(indicator.code) ?? []).filter(
          event => event.countryCode === rule.countryCode && isWithin(rule)(event),
        );
        const days = rule.baselineWindowDays;
        const before = own.filter(event => event.eventDate < day && event.eventDate >= addDays(day, -days));
        const observedValue = cases(own.filter(event => event.eventDate === day));
        const baselineValue = Math.round((cases(before) / days) * 10) / 10;
        const from = rule.thresholdValue ?? baselineValue * (1 + Number(rule.thresholdPercent) / 100);
        const geographyCode = rule.geographyCode ?? rule.countryCode;
        const key = [indicator.code, geographyCode, day].join();
        const isTold = (known.get(key) ?? Number.POSITIVE_INFINITY) <= gravityOf(rule);
        if (observedValue === 0 || observedValue < from || isTold) continue;
        note(key, gravityOf(rule));
        alertsGenerated += 1;
        alerts.add({
          title: `${indicator.name} above ${rule.thresholdValue == null ? 'baseline' : 'threshold'}`,
          description: `${place.name} · ${observedValue} cases on ${dayText(day)}, usual ${baselineValue}`,
          programCode: indicator.programCode,
          indicatorCode: indicator.code,
          countryCode: rule.countryCode,
          regionCode: place.regionCode,
          districtCode: place.districtCode,
          geographyCode,
          geographyLevel: rule.geographyLevel,
          severity: rule.severity,
          status: 'new',
          observedDate: day,
          observedValue,
          baselineValue,
        });
      }
      return answer({ success: true, data: { alertsGenerated } });
    },
    { roles },
  );
});
