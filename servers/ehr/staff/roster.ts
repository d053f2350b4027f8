import { rosterRoutes } from '#areas/staff/services/rosterRoutes';
import { dateTest } from '#servers/kit/query';
import { routes } from '#servers/kit/routes';
import { rosterShifts } from '#servers/sample/roster';

/** Who works when. */
export default routes(ehr => {
  ehr.sample('roster-shifts', rosterShifts);
  ehr.get(rosterRoutes.mine, call => {
    const isWithin = dateTest(call.query) ?? (() => true);
    return call
      .table<{ shiftDate: string; shiftStart: string }>('roster-shifts')
      .by('assignedNurseId' as 'shiftDate', call.user._id)
      .filter(shift => isWithin(shift.shiftDate))
      .sort((a, b) => a.shiftStart.localeCompare(b.shiftStart));
  });
});
