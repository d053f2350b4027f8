/*
 * Answers what laboratories did on a day, in the week and month up to it, and who works in them.
 * The routes take their laboratories from laboratoriesOf, and those about tests read the work of
 * each one per day through workOf. A laboratory may have no work for a day, so the callers either
 * drop it or count it as zero.
 */
import type { Call } from '#servers/kit/routes';
import { testsOf } from '#servers/sample/surveillance/days';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { sum } from '#servers/shared/surveillance/figures';
import { addDays, daysBetween, periodOf, sampleDay } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf } from '#servers/shared/surveillance/scope';
import { staffOf } from '#servers/shared/surveillance/staff';

/**
 * The type comes after the spread query, so a facilityType in the request can't widen this to
 * other facilities.
 */
const laboratoriesOf = (call: Call) => facilitiesOf(call, { ...call.query, facilityType: 'lab' });

const workOf = (call: Call, laboratory: ReportingFacility, date: string) =>
  testsOf(call.world.sample, laboratory, sampleDay(call, date));

/** What the laboratories of a country are asked for, and who works there. */
export default surveillance(serve => {
  // The day in question is the last one of the requested period.
  const dayOf = (call: Call) => periodOf(call, 1).to;
  const testsIn = (call: Call, from: string, to: string) => {
    // Both ends count, hence the 1 added: from equal to to gives one day, and the 1st to the 3rd
    // gives three.
    const days = Array.from({ length: daysBetween(from, to) + 1 }, (_, at) => addDays(from, at));
    return sum(laboratoriesOf(call), each => sum(days, day => workOf(call, each, day)?.totalTests ?? 0));
  };

  serve('getLabActivity', call => {
    const typed = (call.query.search ?? '').trim().toLowerCase();
    const facilities = laboratoriesOf(call)
      .filter(each => each.name.toLowerCase().includes(typed))
      .flatMap(each => {
        const work = workOf(call, each, dayOf(call));
        // A laboratory without work on that day gets no row, rather than a row of zeros.
        if (!work) return [];
        const { totalTests, newPatients, appointments, referrals } = work;
        const { _id: facilityId, name: facilityName, regionCode } = each;
        return { facilityId, facilityName, regionCode, totalTests, newPatients, appointments, referrals };
      });
    return { facilities };
  });
  serve('getLabTestStatistics', call => {
    const works = laboratoriesOf(call).flatMap(each => workOf(call, each, dayOf(call)) ?? []);
    return {
      totalRequests: sum(works, each => each.totalTests),
      completed: sum(works, each => each.completed),
      urgent: sum(works, each => each.urgent),
    };
  });
  serve('getLabTestVolume', call => {
    const day = dayOf(call);
    // The week begins on Monday. getUTCDay gives 0 for Sunday, so (0 + 6) % 7 goes back six days,
    // Monday goes back none and Wednesday two. The month starts at its first day, made by cutting
    // the date after the month. All three end on the same day.
    return {
      today: testsIn(call, day, day),
      thisWeek: testsIn(call, addDays(day, -((new Date(day).getUTCDay() + 6) % 7)), day),
      thisMonth: testsIn(call, `${day.slice(0, 7)}-01`, day),
    };
  });
  serve('getLabSectionSummary', call => {
    const staff = laboratoriesOf(call).map(staffOf);
    return {
      labTechs: sum(staff, each => each.labTechs),
      pathologists: sum(staff, each => each.pathologists),
      adminStaff: sum(staff, each => each.adminStaff),
      supportStaff: sum(staff, each => each.supportStaff),
      departments: sum(staff, each => each.departments),
    };
  });
});
