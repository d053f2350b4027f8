import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { refuse } from '#servers/kit/answers';
import { dateTest, paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import {
  type BatchRow,
  batches,
  type ControlledRow,
  controlled,
  type StockRow,
  stock,
} from '#servers/sample/surveillance/stock';
import { groupsOf } from '#servers/shared/reports/days';
import { addDays, daysBetween, greenwichToday } from '#servers/shared/surveillance/period';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf } from '#servers/shared/surveillance/scope';

/** The records of the pharmacies that a request is about. */
function rowsOf<T extends { facilityId: string }>(call: Call, table: string) {
  const places = new Set(facilitiesOf(call).map(each => each._id));
  return call
    .table<T>(table)
    .all()
    .filter(each => places.has(each.facilityId));
}

/** What pharmacies hold, what expires there, and the register of controlled medicines. */
export default surveillance((serve, server) => {
  server.sample('pharmacy-stock', stock);
  server.sample('pharmacy-batches', batches);
  server.sample('controlled-logs', controlled);

  serve('getPharmacyInventory', call => {
    const { classification, category, status, isControlled, search = '' } = call.query;
    const rows = rowsOf<StockRow>(call, 'pharmacy-stock').filter(
      each =>
        (!classification || each.classification === classification) &&
        (!category || each.category === category) &&
        (!status || each.status === status) &&
        (isControlled !== 'true' || each.isControlled) &&
        holdsTyped([each.drugName, each.genericName, each.drugCode].join(' '), search),
    );
    return paged(rows, call.query, { limit: 25 });
  });
  serve(
    'updatePharmacyInventory',
    call => {
      const item = rowsOf<StockRow>(call, 'pharmacy-stock').find(each => each._id === call.params.id);
      if (!item) return refuse(404, 'There is no such medicine in your area');
      const { reorderLevel } = call.body;
      if (reorderLevel !== undefined && !(Number(reorderLevel) >= 0))
        refuse(400, 'A reorder level is not below zero');
      logAct(call, 'STOCK_UPDATED', {
        module: 'General',
        resourceType: 'PharmacyStock',
        resourceId: item._id,
      });
      return call.table<StockRow>('pharmacy-stock').update(item._id, call.body);
    },
    { roles: SURVEILLANCE_RIGHTS.decide },
  );

  serve('getPharmacyBatches', call => {
    const { status } = call.query;
    const rows = rowsOf<BatchRow>(call, 'pharmacy-batches').filter(each => !status || each.status === status);
    return paged(
      rows.sort((a, b) => (a.expiryDate ?? '~').localeCompare(b.expiryDate ?? '~')),
      call.query,
      { limit: 25 },
    );
  });
  serve('getPharmacyExpiryAlerts', call => {
    const daysAhead = Number(call.query.daysAhead) || 30;
    const today = greenwichToday();
    const rows = rowsOf<BatchRow>(call, 'pharmacy-batches')
      .filter(each => each.remainingQuantity > 0 && each.expiryDate && each.status !== 'recalled')
      .sort((a, b) => a.expiryDate!.localeCompare(b.expiryDate!));
    const expired = rows.filter(each => each.expiryDate! <= today);
    const soon = rows.filter(
      each => each.expiryDate! > today && each.expiryDate! <= addDays(today, daysAhead),
    );
    const within = (from: number, to: number) =>
      soon.filter(each => {
        const days = daysBetween(today, each.expiryDate!);
        return days > from && days <= to;
      }).length;
    return {
      expired: { items: expired, count: expired.length },
      expiringSoon: { items: soon, count: soon.length, daysAhead },
      summary: {
        alreadyExpired: expired.length,
        expiringIn30Days: within(0, 30),
        expiringIn60Days: within(30, 60),
        expiringIn90Days: within(60, 90),
      },
    };
  });

  const logsOf = (call: Call) =>
    rowsOf<ControlledRow>(call, 'controlled-logs').sort((a, b) => b.actionDate.localeCompare(a.actionDate));
  serve('getPharmacyControlledDrugs', call => {
    const { scheduleClass, requiresReview, dateFrom = '', dateTo = '', tz = 'UTC' } = call.query;
    const isInPeriod = dateTest({ dateFrom, dateTo, tz });
    const rows = logsOf(call).filter(
      each =>
        (!scheduleClass || each.scheduleClass.toUpperCase() === scheduleClass.toUpperCase()) &&
        (requiresReview !== 'true' || each.requiresReview) &&
        (!isInPeriod || isInPeriod(each.actionDate)),
    );
    return paged(rows, call.query, { limit: 25 });
  });
  serve('getPharmacyControlledDrugBalance', call =>
    [...groupsOf(logsOf(call), each => `${each.facilityId} ${each.drugName}`).values()].map(([newest]) => {
      const { drugCode, drugName, genericName, scheduleClass, runningBalance, actionDate, facilityName } =
        newest!;
      return {
        drugCode,
        drugName,
        genericName,
        scheduleClass,
        runningBalance,
        facilityName,
        lastActionDate: actionDate,
      };
    }),
  );
  serve('getPharmacyControlledDrugSummary', call => {
    const logs = logsOf(call);
    return {
      totalLogs: logs.length,
      requiresReview: logs.filter(each => each.requiresReview).length,
      bySchedule: [...groupsOf(logs, each => each.scheduleClass.toUpperCase())].map(
        ([scheduleClass, rows]) => ({
          scheduleClass,
          count: rows.length,
        }),
      ),
    };
  });
});
