import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { dateTest, paged } from '#servers/kit/query';
import { checkRequired } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { auditLog, breaches } from '#servers/sample/surveillance/auditLog';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';

interface Entry extends Fields {
  createdAt: string;
}

const newest = (a: Entry, b: Entry) => b.createdAt.localeCompare(a.createdAt);
/** Whether one of these fields holds what somebody typed. */
const holds = (row: Fields, names: string[], typed = '') =>
  names.some(name =>
    String(row[name] ?? '')
      .toLowerCase()
      .includes(typed.trim().toLowerCase()),
  );

const BREACH_FIELDS = [
  ...['breachType', 'severity', 'discoveredAt', 'facility', 'affectedRecords', 'recordsType'],
  ...['dataSensitivityLevel', 'scopeDescription', 'incidentDescription', 'containmentStatus'],
  ...['actionInitiatedDate', 'actionsTaken'],
];

/** Who did what, and what was declared of data in the wrong hands. */
export default surveillance((serve, server) => {
  server.sample('audit-logs', auditLog);
  server.sample('breaches', breaches);

  serve('getAuditLogs', call => {
    const { facilityType, location, date, module, tz = 'UTC' } = call.query;
    const isOfDay = date ? dateTest({ date, tz }) : undefined;
    const rows = call
      .table<Entry>('audit-logs')
      .all()
      .filter(
        entry =>
          (!facilityType || entry.facilityType === facilityType) &&
          (!module || entry.module === module) &&
          (!isOfDay || isOfDay(entry.createdAt)) &&
          holds(entry, ['location', 'facilityName'], location),
      );
    return paged(rows.sort(newest), call.query, { limit: 10 });
  });
  serve('getAuditLogById', call => call.table('audit-logs').need(call.params.id));

  serve('listBreachDeclarations', call => {
    const { severity, location } = call.query;
    const rows = call
      .table<Entry>('breaches')
      .all()
      .filter(
        breach =>
          (!severity || breach.severity === severity) && holds(breach, ['location', 'facility'], location),
      );
    return paged(rows.sort(newest), call.query, { limit: 10 });
  });
  serve(
    'declareBreach',
    call => {
      checkRequired(call.body, BREACH_FIELDS);
      logAct(call, 'BREACH_DECLARED', { module: 'Data Quality', resourceType: 'DataBreach' });
      const declaredByName = [call.user.firstName, call.user.lastName].join(' ');
      return call.table('breaches').add({ ...call.body, declaredByName });
    },
    { roles: SURVEILLANCE_RIGHTS.decide },
  );
});
