import { listed } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { type AlertRow, alerts } from '#servers/sample/surveillance/alerts';
import { surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, maySeeDistrict } from '#servers/shared/surveillance/scope';

const GRAVITY = ['critical', 'warning', 'watch'];

/** The alerts that the asking person may see, the newest first. */
export function alertsOf(call: Call): (AlertRow & { readonly _id: string })[] {
  const { fromDate, toDate, severity, programCode, status, geographyCode, indicatorCode } = call.query;
  const search = (call.query.search ?? '').toLowerCase();
  const country = countryOf(call);
  const fits = (asked: string | undefined, value: string) =>
    !asked || asked === 'all' || asked.toLowerCase() === value.toLowerCase();
  return call
    .table<AlertRow>('alerts')
    .all()
    .filter(
      alert =>
        alert.countryCode === country &&
        maySeeDistrict(call, alert.regionCode, alert.geographyCode) &&
        fits(status, alert.status) &&
        fits(severity, alert.severity) &&
        fits(programCode, alert.programCode) &&
        fits(indicatorCode, alert.indicatorCode) &&
        (!geographyCode || [alert.geographyCode, alert.regionCode, country].includes(geographyCode)) &&
        (!fromDate || alert.createdAt.slice(0, 10) >= fromDate) &&
        (!toDate || alert.createdAt.slice(0, 10) <= toDate) &&
        `${alert.title} ${alert.description}`.toLowerCase().includes(search),
    )
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
}

export default surveillance((serve, server) => {
  server.sample('alerts', alerts);
  serve('getAlerts', call => {
    const rows = alertsOf(call);
    const page = Math.max(1, Number(call.query.page) || 1);
    const limit = Math.max(1, Number(call.query.limit) || 25);
    return listed(rows.slice((page - 1) * limit, page * limit), { total: rows.length, page, limit });
  });
  serve('getAlertCards', call => {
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
});
