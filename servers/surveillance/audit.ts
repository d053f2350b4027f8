import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { accountsOf } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { dateTest, paged } from '#servers/kit/query';
import { type Call, checkRequired } from '#servers/kit/routes';
import { isSameName } from '#servers/kit/searchText';
import type { Fields } from '#servers/kit/table';
import { auditLog, breaches } from '#servers/sample/surveillance/auditLog';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf } from '#servers/shared/surveillance/scope';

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

/**
 * What was done at a place is told to those who see that place; all else to the authority of the country for which its author
 * works.
 */
function mayRead(call: Call, seen: ReadonlySet<string>, entry: Entry): boolean {
  const { facilityId, performedBy, countryCode } = entry;
  if (facilityId) return seen.has(String(facilityId));
  if (performedBy === call.user._id) return true;
  const { countries = ['PG'] } = (accountsOf(call.world).get(performedBy) ?? {}) as { countries?: string[] };
  const isOwn = (countryCode ? [countryCode] : countries).includes(countryOf(call));
  return isOwn && (call.user.geoLevel ?? 'country') === 'country';
}

/** Who did what, and what was declared of data in the wrong hands. */
export default surveillance((serve, server) => {
  server.sample('audit-logs', auditLog);
  server.sample('breaches', breaches);

  serve('getAuditLogs', call => {
    const { facilityType, location, date, module, tz = 'UTC' } = call.query;
    const isOfDay = date ? dateTest({ date, tz }) : undefined;
    const seen = new Set(facilitiesOf(call, {}).map(facility => facility._id));
    const rows = call
      .table<Entry>('audit-logs')
      .all()
      .filter(
        entry =>
          mayRead(call, seen, entry) &&
          (!facilityType || entry.facilityType === facilityType) &&
          (!module || entry.module === module) &&
          (!isOfDay || isOfDay(entry.createdAt)) &&
          holds(entry, ['location', 'facilityName'], location),
      );
    return paged(rows.sort(newest), call.query, { limit: 10 });
  });
  serve('getAuditLogById', call => {
    const entry = call.table<Entry>('audit-logs').need(call.params.id);
    const seen = new Set(facilitiesOf(call, {}).map(facility => facility._id));
    return mayRead(call, seen, entry) ? entry : refuse(403, 'This entry is outside your area');
  });

  serve('listBreachDeclarations', call => {
    const { severity, location } = call.query;
    const country = countryOf(call);
    const { _id, geoLevel = 'country' } = call.user;
    const facilities = facilitiesOf(call, {});
    const isSeen = ({ declaredBy, facility }: Entry) =>
      geoLevel === 'country' ||
      declaredBy === _id ||
      facilities.some(({ name }) => isSameName(name, String(facility)));
    const rows = call
      .table<Entry>('breaches')
      .all()
      .filter(
        breach =>
          breach.countryCode === country &&
          isSeen(breach) &&
          (!severity || breach.severity === severity) &&
          holds(breach, ['location', 'facility'], location),
      );
    return paged(rows.sort(newest), call.query, { limit: 10 });
  });
  serve(
    'declareBreach',
    call => {
      checkRequired(call.body, BREACH_FIELDS);
      logAct(call, 'BREACH_DECLARED', { module: 'Data Quality', resourceType: 'DataBreach' });
      const declaredByName = [call.user.firstName, call.user.lastName].join(' ');
      return call.table('breaches').add({
        ...call.body,
        countryCode: countryOf(call),
        declaredBy: call.user._id,
        declaredByName,
      });
    },
    { roles: SURVEILLANCE_RIGHTS.decide },
  );
});
