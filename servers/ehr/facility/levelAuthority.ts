import { createHash } from 'node:crypto';
import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import {
  applyDueChanges,
  availabilityAt,
  changeLevel,
  type Facility,
  featuresOf,
  findLevel,
  MODULES,
  previewLevel,
  refreshFeatures,
  type Scheme,
  schemesOf,
} from '#servers/shared/levels';

interface GateEvent {
  facilityId: string;
  featureKey: string;
  route: string;
  code: string;
  lastUserEmail: string;
  createdAt: string;
}

const TIERS = [1, 2, 3, 4, 5, 6, 7];
const DESIGNATIONS = [
  {
    designationType: 'trauma',
    label: 'Trauma centre',
    levels: [
      { level: 1, label: 'Level I' },
      { level: 2, label: 'Level II' },
    ],
  },
  {
    designationType: 'newborn',
    label: 'Newborn care',
    levels: [
      { level: 1, label: 'Basic' },
      { level: 2, label: 'Special care' },
    ],
  },
];

/** Administrators pass every list of roles; the national authority is for its own people alone. */
function check(call: Call): void {
  if (!call.user.roles.some(role => /platform[ _-]admin/i.test(role)))
    refuse(403, 'Only the level authority may do this');
}

const reasonOf = (call: Call): string => {
  const reason = String(call.body.reason ?? '').trim();
  return reason.length < 3 ? refuse(400, 'A reason is required.') : reason;
};

const levelled = (call: Call, facility: Facility & { _id: string }): Fields => {
  const {
    levelScheme,
    serviceLevel,
    levelCode = '',
    levelLabel,
    provisional,
  } = featuresOf(call).get(facility._id) ?? {};
  return { ...facility, id: facility._id, levelScheme, serviceLevel, levelCode, levelLabel, provisional };
};

/** A request of a facility, decided once. */
function decide(call: Call<'id'>, table: string, accept: (request: Fields) => void) {
  const request = call.table(table).need(call.params.id);
  if (request.status !== 'pending') refuse(422, 'This request has been decided');
  const approved = /^approve/.test(String(call.body.decision));
  if (approved) accept(request);
  const decision = { status: approved ? 'approved' : 'rejected', decisionNote: call.body.note };
  return call.table(table).update(request._id, { ...decision, decidedByEmail: call.user.email });
}

const listOf = (table: string) => (call: Call) =>
  call
    .table(table)
    .all()
    .filter(each => !call.query.status || each.status === call.query.status)
    .reverse();

/** What a file of levels would do, row by row; the checksum ties the later import to this very text. */
function readImport(call: Call) {
  const csv = String(call.body.csv ?? '');
  const [header = '', ...lines] = csv.split('\n').filter(line => line.trim());
  const columns = header.split(',').map(each => each.trim());
  const facilities = call.table<Facility>('facilities').all();
  const rows = lines.map((text, index) => {
    const cells = text.split(',').map(each => each.trim());
    const row = Object.fromEntries(columns.map((name, at) => [name, cells[at] ?? '']));
    const facility = facilities.find(
      each =>
        each._id === row.facilityId ||
        (row.licenseNumber && each.organizationLicenseNumber === row.licenseNumber) ||
        each.name.toLowerCase() === row.facilityName?.toLowerCase(),
    );
    const level = findLevel(call, row.levelScheme, row.serviceLevel);
    const about = {
      line: index + 2,
      ref: row.facilityId || row.facilityName || row.licenseNumber,
      reason: row.reason,
    };
    if (!facility || !level) {
      const error = facility ? 'There is no such level' : 'No facility matches this row';
      return { ...about, status: 'error', error, gained: [], lost: [], keptReadOnly: [] };
    }
    const from = featuresOf(call).get(facility._id);
    const isSame = from?.levelScheme === row.levelScheme && from?.serviceLevel === level.levelValue;
    const status = isSame ? (from?.provisional ? 'confirm' : 'unchanged') : 'change';
    const { gained, lost, keptReadOnly } = previewLevel(
      call,
      facility._id,
      row.levelScheme,
      level.levelValue,
    );
    const to = { levelScheme: row.levelScheme, serviceLevel: level.levelValue, levelLabel: level.label };
    const names = (modules: { label: string }[]) => modules.map(each => each.label);
    const effect = { gained: names(gained), lost: names(lost), keptReadOnly };
    return { ...about, facilityId: facility._id, facilityName: facility.name, from, to, status, ...effect };
  });
  const count = (status: string) => rows.filter(row => row.status === status).length;
  const keptReadOnly = rows.reduce((sum, row) => sum + row.keptReadOnly.length, 0);
  const counts = { change: count('change'), confirm: count('confirm'), unchanged: count('unchanged') };
  const checksum = createHash('sha256').update(csv).digest('hex');
  return { summary: { ...counts, error: count('error'), keptReadOnly }, checksum, rows };
}

function checkScheme(body: Fields): Scheme {
  checkRequired(body, ['schemeCode', 'name', 'levels']);
  const scheme = body as unknown as Scheme;
  if (!/^[A-Z0-9_]+$/.test(scheme.schemeCode))
    refuse(400, 'The code has capital letters, digits and underscores only');
  const values = scheme.levels.map(each => each.levelValue);
  if (new Set(values).size < values.length) refuse(400, 'Two levels have the same number');
  return scheme;
}

function previewScheme(call: Call, code: unknown) {
  const draft = call.body as unknown as Scheme;
  const old = schemesOf(call).get(code)?.levels ?? [];
  const now = draft.levels ?? [];
  const before = (value: number) => old.find(each => each.levelValue === value);
  const removed = old.filter(each => !now.some(({ levelValue }) => levelValue === each.levelValue));
  const held = featuresOf(call).by('levelScheme', code);
  const inUse = removed.filter(each => held.some(row => row.serviceLevel === each.levelValue));
  const retiered = now.flatMap(({ levelValue, canonicalTier: to }) => {
    const from = before(levelValue)?.canonicalTier;
    return from && from !== to ? [{ levelValue, from, to }] : [];
  });
  const added = now.filter(each => !before(each.levelValue));
  const renamed = now.filter(each => (before(each.levelValue)?.label ?? each.label) !== each.label);
  const blocked = inUse.map(({ label }) => ({
    code: 'LEVEL_IN_USE',
    message: `${label} still has facilities`,
  }));
  return { levels: { added, removed, renamed, retiered }, facilities: [], blocked };
}

export default routes(ehr => {
  const guarded =
    <Params extends string>(handler: (call: Call<Params>) => unknown) =>
    (call: Call<Params>) => {
      check(call);
      return handler(call);
    };

  ehr.get(
    '/level-authority/scope',
    guarded(() => ({ global: true, countries: [] })),
  );
  ehr.get(
    '/level-authority/facilities',
    guarded(call => {
      applyDueChanges(call);
      const { search = '', countryCode, type, organizationType = type } = call.query;
      const types = organizationType && organizationType !== 'all' ? organizationType.split(',') : undefined;
      const rows = call
        .table<Facility>('facilities')
        .all()
        .filter(each => each.name.toLowerCase().includes(search.toLowerCase()))
        .filter(each => !countryCode || each.countryCode === countryCode)
        .filter(each => !types || types.includes(each.organizationType));
      return paged(rows, call.query, { show: row => levelled(call, row), limit: 25 });
    }),
  );
  ehr.patch(
    '/level-authority/facilities/:id/country',
    guarded(({ table, params, body }) =>
      table('facilities').update(params.id, { countryCode: body.countryCode }),
    ),
  );
  ehr.get(
    '/level-authority/facilities/:id/history',
    guarded(({ table, params }) => table('level-history').by('facilityId', params.id).reverse()),
  );
  ehr.post(
    '/level-authority/facilities/:id/level/preview',
    guarded(call => previewLevel(call, call.params.id, call.body.levelScheme, call.body.serviceLevel)),
  );
  ehr.patch(
    '/level-authority/facilities/:id/level',
    guarded(call => {
      const { levelScheme, serviceLevel, effectiveFrom } = call.body;
      return changeLevel(call, {
        facilityId: call.params.id,
        toScheme: levelScheme ? String(levelScheme) : null,
        toLevel: serviceLevel === null ? null : Number(serviceLevel),
        reason: reasonOf(call),
        source: 'direct',
        effectiveFrom: effectiveFrom ? String(effectiveFrom) : undefined,
      });
    }),
  );
  ehr.post(
    '/level-authority/facilities/:id/level/confirm',
    guarded(call => refreshFeatures(call, call.params.id, { provisional: false })),
  );

  ehr.get('/level-authority/requests', guarded(listOf('feature-requests')));
  ehr.post(
    '/level-authority/requests/:id/decision',
    guarded(call =>
      decide(call, 'feature-requests', ({ facilityId, featureKey }) => {
        const own = featuresOf(call).get(facilityId);
        const validTo = call.body.validTo ? String(call.body.validTo) : null;
        const exceptions = { ...own?.exceptions, [String(featureKey)]: validTo };
        refreshFeatures(call, String(facilityId), { exceptions });
      }),
    ),
  );
  ehr.get('/level-authority/level-requests', guarded(listOf('level-requests')));
  ehr.post(
    '/level-authority/level-requests/:id/decision',
    guarded(call =>
      decide(call, 'level-requests', ({ facilityId, toScheme, toLevel, justification }) =>
        changeLevel(call, {
          facilityId: String(facilityId),
          toScheme: String(toScheme),
          toLevel: Number(toLevel),
          reason: String(justification),
          source: 'level_request',
          effectiveFrom: call.body.effectiveFrom ? String(call.body.effectiveFrom) : undefined,
        }),
      ),
    ),
  );
  ehr.get('/level-authority/scheduled', guarded(listOf('level-changes')));
  ehr.post(
    '/level-authority/scheduled/:id/cancel',
    guarded(({ table, params, body }) => {
      if (table('level-changes').need(params.id).status !== 'scheduled')
        refuse(422, 'This change is not waiting any more');
      return table('level-changes').update(params.id, { status: 'cancelled', cancelReason: body.reason });
    }),
  );

  ehr.post('/level-authority/imports/preview', guarded(readImport));
  ehr.get('/level-authority/imports', guarded(listOf('level-imports')));
  ehr.post(
    '/level-authority/imports',
    guarded(call => {
      const reason = reasonOf(call);
      const { checksum, rows, summary } = readImport(call);
      if (checksum !== call.body.checksum) refuse(422, 'The file has changed since its preview');
      if (summary.error > 0 && !call.body.skipErrors) refuse(422, 'Some rows have errors');
      const effectiveFrom = call.body.effectiveFrom ? String(call.body.effectiveFrom) : undefined;
      for (const row of rows) {
        if (!('facilityId' in row) || row.status === 'unchanged') continue;
        const { levelScheme: toScheme = null, serviceLevel: toLevel } = row.to;
        const change = {
          toScheme,
          toLevel,
          reason: row.reason || reason,
          source: 'import' as const,
          effectiveFrom,
        };
        changeLevel(call, { facilityId: row.facilityId, ...change });
      }
      const result = {
        changed: summary.change,
        confirmed: summary.confirm,
        skipped: summary.unchanged + summary.error,
      };
      call.table('level-imports').add({
        fileName: call.body.fileName,
        reason,
        changedCount: result.changed,
        confirmedCount: result.confirmed,
        skippedCount: result.skipped,
        createdByEmail: call.user.email,
      });
      return { ...result, ...(effectiveFrom && { scheduled: summary.change, effectiveFrom }) };
    }),
  );

  ehr.get(
    '/level-authority/policy',
    guarded(call => ({
      tiers: TIERS,
      features: MODULES.map(({ featureKey, label }) => ({ featureKey, label, isBuilt: true })),
      tierPolicy: TIERS.flatMap(tier =>
        MODULES.map(module => ({
          canonicalTier: tier,
          featureKey: module.featureKey,
          availability: availabilityAt(call, { scheme: '', level: 0, tier }, module),
        })),
      ),
      schemeOverrides: call
        .table('tier-policy')
        .all()
        .filter(each => each.schemeCode),
    })),
  );
  /** Sets one cell of the policy; every facility feels it at once. */
  const setPolicy = (call: Call, _id: string, about: Fields) => {
    const { availability } = call.body;
    if (!['included', 'optional', 'unavailable'].includes(String(availability)))
      refuse(400, 'Unknown availability');
    const cells = call.table('tier-policy');
    const cell = cells.get(_id)
      ? cells.update(_id, { availability })
      : cells.add({ _id, ...about, availability });
    for (const facility of featuresOf(call).all())
      if (facility.levelScheme) refreshFeatures(call, facility._id);
    return cell;
  };
  ehr.put(
    '/level-authority/policy/tiers/:tier/:featureKey',
    guarded(call => {
      const { tier, featureKey } = call.params;
      return setPolicy(call, `${tier} ${featureKey}`, { canonicalTier: Number(tier), featureKey });
    }),
  );
  ehr.put(
    '/level-authority/policy/schemes/:schemeCode/levels/:level/:featureKey',
    guarded(call => {
      const { schemeCode, level, featureKey } = call.params;
      const about = { schemeCode, levelValue: Number(level), featureKey };
      return setPolicy(call, `${schemeCode} ${level} ${featureKey}`, about);
    }),
  );

  // What was refused because a module is off, as the kit notes it down.
  ehr.get(
    '/level-authority/gate-report',
    guarded(call => {
      const { days = '7', facilityId, outcome, kind } = call.query;
      const since = new Date(Date.now() - Number(days) * 86_400_000).toISOString();
      const events = call
        .table<GateEvent>('gate-events')
        .all()
        .filter(each => each.createdAt > since && (!facilityId || each.facilityId === facilityId))
        .filter(() => (!outcome || outcome === 'blocked') && (!kind || kind === 'request'));
      const grouped = <Key extends keyof GateEvent>(...keys: Key[]) => {
        const groups = new Map<string, GateEvent[]>();
        for (const event of events) {
          const key = keys.map(each => event[each]).join('\n');
          groups.set(key, [...(groups.get(key) ?? []), event]);
        }
        return [...groups.values()];
      };
      const about = (rows: GateEvent[]) => {
        const last = rows.at(-1)!;
        const { name: facilityName } = call.table<Facility>('facilities').get(last.facilityId) ?? {};
        const { levelLabel } = featuresOf(call).get(last.facilityId) ?? {};
        return { facilityId: last.facilityId, facilityName, levelLabel, lastSeenAt: last.createdAt };
      };
      const modules = (rows: GateEvent[]) => new Set(rows.map(each => each.featureKey)).size;
      const facilities = grouped('facilityId').map(rows => ({
        ...about(rows),
        wouldBlock: 0,
        blocked: rows.length,
        features: modules(rows),
      }));
      const rows = grouped('facilityId', 'featureKey', 'route', 'code').map(group => ({
        ...group.at(-1),
        ...about(group),
        featureLabel: MODULES.find(each => each.featureKey === group[0]?.featureKey)?.label,
        kind: 'request',
        outcome: 'blocked',
        count: group.length,
      }));
      const totals = {
        wouldBlock: 0,
        blocked: events.length,
        facilities: facilities.length,
        features: modules(events),
      };
      return { enforcing: true, totals, facilities, rows };
    }),
  );

  ehr.get(
    '/level-authority/schemes',
    guarded(call => {
      const held = featuresOf(call).all();
      return schemesOf(call)
        .all()
        .map(scheme => {
          const here = held.filter(row => row.levelScheme === scheme.schemeCode);
          const levels = scheme.levels.map(level => {
            const facilityCount = here.filter(row => row.serviceLevel === level.levelValue).length;
            return { ...level, facilityCount };
          });
          return { ...scheme, levels, editable: true, facilityCount: here.length };
        });
    }),
  );
  ehr.post(
    '/level-authority/schemes/preview',
    guarded(call => previewScheme(call, undefined)),
  );
  ehr.post(
    '/level-authority/schemes/:code/preview',
    guarded(call => previewScheme(call, call.params.code)),
  );
  ehr.post(
    '/level-authority/schemes',
    guarded(call => {
      reasonOf(call);
      const scheme = checkScheme(call.body);
      return schemesOf(call).add({ ...scheme, _id: scheme.schemeCode });
    }),
  );
  ehr.put(
    '/level-authority/schemes/:code',
    guarded(call => {
      reasonOf(call);
      const [problem] = previewScheme(call, call.params.code).blocked;
      if (problem) refuse(422, problem.message, { code: problem.code });
      return schemesOf(call).update(
        call.params.code,
        checkScheme({ ...call.body, schemeCode: call.params.code }),
      );
    }),
  );
  ehr.delete(
    '/level-authority/schemes/:code',
    guarded(call => {
      reasonOf(call);
      if (featuresOf(call).first('levelScheme', call.params.code))
        refuse(422, 'The scheme still has facilities');
      schemesOf(call).remove(call.params.code);
    }),
  );

  ehr.get(
    '/level-authority/designations',
    guarded(() => DESIGNATIONS),
  );
  ehr.get(
    '/level-authority/facilities/:id/designations',
    guarded(call => featuresOf(call).get(call.params.id)?.designations ?? []),
  );
  // None of today's modules hangs on a designation, so nothing is gained or lost by one.
  ehr.post(
    '/level-authority/facilities/:id/designations/:type/preview',
    guarded(() => ({ gained: [], lost: [], keptReadOnly: [] })),
  );
  ehr.put(
    '/level-authority/facilities/:id/designations/:type',
    guarded(call => {
      reasonOf(call);
      const { id, type } = call.params;
      const { level, validTo } = call.body as { level: number | null; validTo?: string };
      const others = (featuresOf(call).get(id)?.designations ?? []).filter(
        each => each.designationType !== type,
      );
      const designations = level === null ? others : [...others, { designationType: type, level, validTo }];
      return refreshFeatures(call, id, { designations });
    }),
  );

  ehr.resource('/level-authority/external-facilities', {
    table: 'external-facilities',
    shared: true,
    required: ['name'],
    roles: ['admin'],
    defaults: { isVerified: false },
  });
  ehr.post(
    '/level-authority/external-facilities/:id/verify',
    guarded(({ table, params }) => table('external-facilities').update(params.id, { isVerified: true })),
  );
  ehr.post(
    '/level-authority/external-facilities/:id/link',
    guarded(({ table, params, body }) => {
      table('facilities').need(body.facilityId);
      return table('external-facilities').update(params.id, { linkedFacilityId: body.facilityId });
    }),
  );
});
