/*
 * Keeps the rules that raise alerts, and runs them on request. A change passes through changesOf,
 * which brings the form into the stored shape, and then through check, which tests the caller's
 * rights before the rule's content. Only after that is the act logged and the table written, so a
 * refused request leaves neither a log entry nor a row. Reading is wider than writing: national
 * rules are listed for everyone in the country, while the writing routes also ask for the role in
 * roles and sight of the whole place.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import type { Fields as Row } from '#servers/kit/table';
import { type AlertRuleRow, alertRules } from '#servers/sample/surveillance/alertRules';
import { evaluateRules, placeOf } from '#servers/shared/surveillance/alarm';
import { indicatorTable, programmeTable } from '#servers/shared/surveillance/programmes';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, includesCountry, maySee, maySeeAlert } from '#servers/shared/surveillance/scope';

const roles = SURVEILLANCE_RIGHTS.decide;
/**
 * A level outside this list is refused by check, and every level but country also needs a
 * geographyCode.
 */
const LEVELS = ['country', 'region', 'district', 'facility'];

/** What a form sends, as a rule is kept: its suppression stands in a record of its own, and null takes a value back. */
function changesOf(body: Row, before?: AlertRuleRow): Row {
  const { suppressionEnabled, suppressionStartDate, suppressionEndDate, plannedEventLabel, ...others } = body;
  const { suppressionReason, ...rule } = others;
  // A null becomes undefined but keeps its key, so that it still replaces the old value when the
  // changes are spread over a rule.
  const own = Object.fromEntries(Object.entries(rule).map(([name, value]) => [name, value ?? undefined]));
  // Without the switch the other suppression fields are dropped and no suppression key is set, so
  // the merge leaves the existing one alone.
  if (suppressionEnabled === undefined) return own;
  // Switching on builds the record anew from the form. Switching off keeps the earlier dates,
  // label and reason and only turns enabled to false.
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

/** A rule is changed only by those who see all that it watches, before and after. */
function checkPlace(call: Call, rule: AlertRuleRow): void {
  if (!includesCountry(call, rule.countryCode)) refuse(403, 'Your account does not include this country');
  // A place that cannot be found passes here; check refuses it at its end with a message of its
  // own.
  const place = placeOf(call, rule);
  if (place && !maySee(call, place)) refuse(403, 'This rule watches more than your area');
}

function check(call: Call, rule: AlertRuleRow): void {
  checkPlace(call, rule);
  if (!indicatorTable(call, rule.countryCode).get(rule.indicatorId))
    refuse(400, 'This indicator does not exist any more');
  if (!LEVELS.includes(rule.geographyLevel)) refuse(400, 'Choose a level');
  if (rule.geographyLevel !== 'country' && !rule.geographyCode)
    refuse(400, `Choose the ${rule.geographyLevel} that this rule watches`);
  // Compares with null so that a threshold of 0 counts as given. One of the two is enough.
  if (rule.thresholdValue == null && rule.thresholdPercent == null) refuse(400, 'A rule needs a threshold');
  if (!placeOf(call, rule)) refuse(400, 'This facility does not exist');
}

/** The rules by which alerts are raised, and their evaluation. */
export default surveillance((serve, server) => {
  server.sample('alert-rules', alertRules);
  const tableOf = (call: Call) => call.table<AlertRuleRow>('alert-rules');
  // National rules are shown without asking maySee. Other rules need a place that exists and lies
  // within the caller's sight.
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
    const indicator = indicatorTable(call, rule.countryCode).get(rule.indicatorId);
    const program = programmeTable(call, rule.countryCode).get(indicator?.programId);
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
    // Query values are text, so the flag is compared as 'true' or 'false'; a bare truth test would
    // take 'false' for yes.
    const rows = rulesOf(call).filter(
      rule =>
        (!severity || rule.severity === severity) && (!isEnabled || String(rule.isEnabled) === isEnabled),
    );
    return paged(rows, call.query, { show: rule => shown(call, rule), limit: 25 });
  });
  serve(
    'createAlertRule',
    call => {
      // Defaults for what the form leaves out. The form is spread over them, countryCode included,
      // which is why check has to look at the country again.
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
      // Checked on the rule as it stands, and again below with the changes merged in. With the
      // second check alone, somebody could move another district's rule into their own and so take
      // it over.
      checkPlace(call, before);
      const changes = changesOf(call.body, before);
      // The merged rule is checked, so a form that sends only a new severity still passes on the
      // stored indicator and threshold.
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
      checkPlace(call, rule);
      tableOf(call).remove(_id);
      logAct(call, 'ALERT_RULE_DELETED', { module: 'Alert Management', resourceId: _id });
      return answer({ success: true });
    },
    { roles },
  );

  serve(
    'evaluateAlerts',
    call => {
      const country = countryOf(call);
      // The evaluation may raise alerts beyond the caller's country or area; only those that the
      // caller may see are counted in the answer.
      const raised = evaluateRules(call, true).filter(
        alert => alert.countryCode === country && maySeeAlert(call, alert),
      );
      return answer({ success: true, data: { alertsGenerated: raised.length } });
    },
    { roles },
  );
});
