import { dateTest } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { casesOf, deadlinesOf, eventsOf, type StoredReferral } from '#servers/shared/referrals/cases';
import { placesOf } from '#servers/shared/referrals/directory';
import { repliesOf } from '#servers/shared/referrals/reply';

const share = (part: number, whole: number) => (whole > 0 ? Math.round((1000 * part) / whole) / 10 : null);

const DECIDING = ['accept', 'decline', 'give_advice', 'redirect', 'request_info'];

/** How long the receiving side usually takes to decide; nothing where it has decided none yet. */
function hoursToTriage(call: Call, rows: readonly StoredReferral[], priority: string) {
  const hours = rows
    .filter(row => row.priority === priority && row.sentAt)
    .flatMap(({ _id, sentAt = '' }) => {
      const decided = eventsOf(call)
        .by('referralId', _id)
        .filter(each => DECIDING.includes(each.action))
        .map(each => Date.parse(each.createdAt));
      return decided.length > 0 ? [(Math.min(...decided) - Date.parse(sentAt)) / 3_600_000] : [];
    })
    .sort((a, b) => a - b);
  const middle = hours[Math.floor(hours.length / 2)];
  return { median: middle === undefined ? null : Math.round(10 * middle) / 10 };
}

/** Each referral counts once, at the facility that sent it. */
function figures(call: Call, rows: readonly StoredReferral[]): Fields {
  const count = (...states: string[]) => rows.filter(row => states.includes(row.status)).length;
  const outside = rows.filter(row => row.channel === 'external');
  const done = count('completed', 'closed', 'discharged');
  return {
    volume: { sent: rows.length },
    closedLoop: { rate: share(done, rows.length) },
    acceptance: { rate: share(rows.length - count('declined', 'rejected'), rows.length) },
    counterReferral: {
      receivedBackRate: share(rows.filter(row => repliesOf(call).get(row._id)).length, done),
    },
    bypass: { rate: share(rows.filter(row => row.bypassReasonCode).length, rows.length) },
    triage: {
      hoursToTriage: {
        emergency: hoursToTriage(call, rows, 'emergency'),
        urgent: hoursToTriage(call, rows, 'urgent'),
        routine: hoursToTriage(call, rows, 'routine'),
      },
    },
    external: { issued: outside.length, overdue: outside.filter(row => deadlinesOf(row).overdue).length },
  };
}

const sentIn = (call: Call): StoredReferral[] => {
  const inTime = dateTest(call.query) ?? (() => true);
  return casesOf(call)
    .all()
    .filter(row => row.sentAt && inTime(row.sentAt));
};

function trendOf(rows: readonly StoredReferral[]): Fields[] {
  const days = new Map<string, number>();
  for (const { sentAt = '' } of rows) days.set(sentAt.slice(0, 10), (days.get(sentAt.slice(0, 10)) ?? 0) + 1);
  return [...days].sort().map(([date, sent]) => ({ date, sent }));
}

function byFacility(call: Call, rows: readonly StoredReferral[]): Fields[] {
  return placesOf(call)
    .all()
    .map(place => ({ place, own: rows.filter(row => row.referredFromFacility === place._id) }))
    .filter(({ own }) => own.length > 0)
    .map(({ place, own }) => {
      const { closedLoop, acceptance, counterReferral, bypass, external } = figures(call, own) as Record<
        string,
        Fields
      >;
      return {
        facilityId: place._id,
        facilityName: place.name,
        countryCode: place.countryCode,
        sent: own.length,
        closedLoopRate: closedLoop?.rate,
        acceptanceRate: acceptance?.rate,
        counterReferralRate: counterReferral?.receivedBackRate,
        bypassRate: bypass?.rate,
        emergencyTriageMedianHours: hoursToTriage(call, own, 'emergency').median,
        externalOverdue: external?.overdue,
      };
    });
}

export default routes(ehr => {
  ehr.get('/referral-reports', call => {
    const rows = sentIn(call).filter(row => row.referredFromFacility === call.facilityId);
    const requests = call.table('data-sharing').by('sourceFacilityId', call.facilityId);
    const { from, to } = call.query;
    return {
      from,
      to,
      truncated: false,
      kpis: figures(call, rows),
      recordsRequests: {
        received: requests.length,
        approved: requests.filter(each => each.status === 'approved').length,
        emergency: requests.filter(each => each.route === 'break_glass').length,
      },
      overseas: { cases: rows.filter(row => row.pathway === 'overseas').length },
      trend: trendOf(rows),
    };
  });
  ehr.get(
    '/level-authority/referral-kpis',
    call => {
      const { countryCode } = call.query;
      const rows = sentIn(call);
      const facilities = byFacility(call, rows).filter(
        each => !countryCode || each.countryCode === countryCode,
      );
      const countries = [...new Set(facilities.map(each => each.countryCode))];
      return {
        kpis: figures(call, rows),
        truncated: false,
        byCountry: countries.map(code => {
          const own = facilities.filter(each => each.countryCode === code);
          const sent = own.reduce((sum, each) => sum + Number(each.sent), 0);
          return { ...own[0], facilityId: undefined, facilityName: undefined, countryCode: code, sent };
        }),
        byFacility: facilities,
      };
    },
    { roles: ['platform admin'] },
  );
});
