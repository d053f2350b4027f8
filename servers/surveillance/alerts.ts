/*
 * Lists, counts and exports the alerts of one country and moves single alerts through their steps.
 * The reading routes share alertsOf, so the list, the cards, the live feed and the export apply
 * the same filters and the same limits of sight. The routes for the steps fetch their alert by id
 * instead and therefore check the caller's sight themselves. noteHeard is called for alerts that a
 * person has been shown in the list or has acted on.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, listed, refuse } from '#servers/kit/answers';
import { dateTest } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import { type AlertRow, alerts } from '#servers/sample/surveillance/alerts';
import { AREAS } from '#servers/sample/surveillance/areas';
import { csvText } from '#servers/shared/csv';
import { GRAVITY } from '#servers/shared/surveillance/alarm';
import { noteHeard } from '#servers/shared/surveillance/heard';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, districtsOf, maySeeAlert, seesWholeAlert } from '#servers/shared/surveillance/scope';

/** Whether an alert has cases in an area; with an indicator it is a rule's own alerts that somebody looks up. */
const isOf = (alert: AlertRow, code: string, isOfRule: boolean): boolean =>
  alert.geographyCode === code ||
  (!isOfRule &&
    (alert.regionCode === code ||
      districtsOf(alert).some(
        district =>
          district === code || AREAS.some(each => each.code === district && each.regionCode === code),
      )));

/** The alerts that the asking person may see, the newest first. */
function alertsOf(call: Call): (AlertRow & { readonly _id: string })[] {
  const { fromDate, toDate, severity, programCode, status, geographyCode, indicatorCode } = call.query;
  const country = countryOf(call);
  // The period is judged by createdAt in the caller's time zone, or in UTC when none is sent.
  const isInPeriod = dateTest({ fromDate: fromDate ?? '', toDate: toDate ?? '', tz: call.query.tz ?? 'UTC' });
  // No value or 'all' lets everything through; otherwise case does not matter, so 'Critical' finds
  // 'critical'.
  const fits = (asked: string | undefined, value: string) =>
    !asked || asked === 'all' || asked.toLowerCase() === value.toLowerCase();
  return call
    .table<AlertRow>('alerts')
    .all()
    .filter(
      alert =>
        alert.countryCode === country &&
        maySeeAlert(call, alert) &&
        fits(status, alert.status) &&
        fits(severity, alert.severity) &&
        fits(programCode, alert.programCode) &&
        fits(indicatorCode, alert.indicatorCode) &&
        (!geographyCode || isOf(alert, geographyCode, indicatorCode !== undefined)) &&
        (!isInPeriod || isInPeriod(alert.createdAt)) &&
        holdsTyped(`${alert.title} ${alert.description}`, call.query.search),
    )
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
}

/** The steps of an alert lead forward only; each may be left out. */
const STATES = ['new', 'acknowledged', 'investigating', 'resolved'];
/**
 * Route names and the status that each one sets. The loop at the end registers one route per
 * entry.
 */
const STEPS = {
  acknowledgeAlert: 'acknowledged',
  investigateAlert: 'investigating',
  resolveAlert: 'resolved',
} as const;

/**
 * Both the header line and the order of the columns in the export.
 */
const CSV_FIELDS = [
  'createdAt',
  'severity',
  'status',
  'title',
  'description',
  'programCode',
  'geographyCode',
  'observedDate',
  'observedValue',
  'baselineValue',
] as const;

export default surveillance((serve, server) => {
  server.sample('alerts', alerts);
  serve('getAlerts', call => {
    const rows = alertsOf(call);
    // Text that is no number falls back to the default and anything below 1 is raised to 1. Page 2
    // with a limit of 25 shows rows 25 to 49, counted from 0.
    const page = Math.max(1, Number(call.query.page) || 1);
    const limit = Math.max(1, Number(call.query.limit) || 25);
    const shown = rows.slice((page - 1) * limit, page * limit);
    // Only the alerts on this page count as heard; those on later pages stay news. The total still
    // covers all rows.
    noteHeard(call, shown);
    return listed(shown, { total: rows.length, page, limit });
  });
  serve('getAlertCards', call => {
    // The counts cover every alert that passes the filters, while the cards hold only new ones, up
    // to the limit. Sorting is stable, so within one severity the newest stays first.
    const all = alertsOf(call);
    const count = (status: string) => all.filter(alert => alert.status === status).length;
    return {
      total: all.length,
      critical: all.filter(alert => alert.severity === 'critical').length,
      investigating: count('investigating'),
      new: count('new'),
      cards: all
        .filter(alert => alert.status === 'new')
        .sort((a, b) => GRAVITY.indexOf(a.severity) - GRAVITY.indexOf(b.severity))
        .slice(0, Number(call.query.limit) || 10),
    };
  });
  serve('getRealtimeAlerts', call => {
    const { since = '', limit = '50' } = call.query;
    if (Number.isNaN(Date.parse(since))) refuse(400, 'since is no time');
    // Brought into the UTC form of toISOString so that times compare as text:
    // 2024-05-01T10:00:00+10:00 becomes 2024-05-01T00:00:00.000Z.
    const from = new Date(since).toISOString();
    return {
      items: alertsOf(call)
        .filter(alert => (alert.grownAt ?? alert.createdAt) > from)
        .slice(0, Number(limit)),
    };
  });
  serve('exportAlerts', call => {
    const lines = alertsOf(call).map(alert => CSV_FIELDS.map(name => alert[name]));
    return answer({ success: true, data: csvText([CSV_FIELDS, ...lines], { newline: '\n' }) });
  });

  for (const [name, status] of Object.entries(STEPS) as [keyof typeof STEPS, string][])
    serve(
      name,
      call => {
        const table = call.table<AlertRow & { handledByName?: string }>('alerts');
        const alert = table.need(call.params.id);
        // Sight is checked before the state, so the 409 below, which names who handled the alert,
        // reaches only people who may see it.
        if (!maySeeAlert(call, alert)) refuse(403, 'This alert is outside your area');
        // Resolving closes the alert for everyone, so it takes somebody who sees all its cases.
        // The two earlier steps need only partial sight.
        if (status === 'resolved' && !seesWholeAlert(call, alert))
          refuse(403, 'This alert also has cases outside your area: whoever sees them all resolves it');
        // Equal counts as done, so a second acknowledgement is refused. From investigating (2) to
        // acknowledged (1) is refused as well, while new (0) to resolved (3) passes.
        if (STATES.indexOf(alert.status) >= STATES.indexOf(status))
          refuse(409, `${alert.handledByName ?? 'Somebody'} was faster: this alert is ${alert.status}`, {
            code: 'ALREADY_DONE',
          });
        logAct(call, `ALERT_${status.toUpperCase()}`, {
          module: 'Alert Management',
          resourceType: 'SurveillanceAlert',
          resourceId: alert._id,
        });
        // Whoever acts on an alert has heard of it, even if they never opened the list.
        noteHeard(call, [alert]);
        const handledByName = [call.user.firstName, call.user.lastName].join(' ');
        return table.update(alert._id, { status, handledByName, handledAt: new Date().toISOString() });
      },
      { roles: SURVEILLANCE_RIGHTS.decide },
    );
});
