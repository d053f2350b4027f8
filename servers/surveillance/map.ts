/*
 * Gives a map its points and shaded areas: facilities, patients, disease clusters and one chosen
 * metric by district or village. Each route begins with the facilities in the caller's scope and
 * adds figures from the daily samples or the reported events. Patient points and clusters get
 * their position from placeOf, while the facility list hands out the stored position as it is.
 * Nothing here is written.
 */
import type { Call } from '#servers/kit/routes';
import { AREAS } from '#servers/sample/surveillance/areas';
import { figuresOf } from '#servers/sample/surveillance/days';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { villageOf } from '#servers/sample/surveillance/villages';
import { groupsOf } from '#servers/shared/reports/days';
import { cases, diseaseOf, freshnessOf, sum } from '#servers/shared/surveillance/figures';
import { daysOf, periodOf } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { eventsOf, facilitiesOf } from '#servers/shared/surveillance/scope';
import { staffOf } from '#servers/shared/surveillance/staff';

/** What comes from a facility that nobody has placed is shown in the middle of its district, so that it still counts. */
function placeOf({ latitude, longitude, districtCode }: ReportingFacility) {
  // Latitude and longitude fall back separately, and only when null or undefined, so a stored 0 is
  // kept. If the district isn't known either, the position stays undefined.
  const area = AREAS.find(({ code }) => code === districtCode);
  return { lat: latitude ?? area?.latitude, lng: longitude ?? area?.longitude };
}

const idsOf = ({ _id, regionCode, districtCode }: ReportingFacility) => ({
  facilityId: _id,
  regionCode,
  districtCode,
});

/** Patients seen in a period, those who are there now, and those who came for the first time. */
function patientsOf(call: Call, facility: ReportingFacility) {
  const days = daysOf(call, periodOf(call));
  // Days without figures drop out here, so the last entry is the last day that was told, not the
  // last day of the period.
  const told = days.flatMap(({ day }) => figuresOf(call.world.sample, facility, day) ?? []);
  const seen = sum(told, each => each.opd + each.ed + each.ipd);
  // Visits, new patients and deaths add up over the days, but inpatients are a level: with 40, 42
  // and 41 on three days the active number is 41, not 123. This relies on daysOf giving the oldest
  // day first.
  return {
    seen,
    active: told.at(-1)?.inpatients ?? 0,
    new: sum(told, each => each.newPatients),
    deaths: sum(told, each => each.deaths),
  };
}

/**
 * The key is domain and metric with a space between, just as getMetricByDistrict joins them from
 * the query. A pair that isn't listed gives no function, and that route then answers with an empty
 * list.
 */
const METRICS: Record<string, (call: Call, facility: ReportingFacility) => number> = {
  'facilities staff': (_call, facility) => {
    const { doctors, nurses, supportStaff } = staffOf(facility);
    return doctors + nurses + supportStaff;
  },
  'patients active': (call, facility) => patientsOf(call, facility).active,
  'patients new': (call, facility) => patientsOf(call, facility).new,
  'diseases deaths': (call, facility) => patientsOf(call, facility).deaths,
};

/** Where facilities, patients and cases are. */
export default surveillance(serve => {
  // The query calls the type "type" while the scope filter calls it facilityType, so it is handed
  // over under that name, empty when missing.
  serve('getFacilitiesGeo', call => ({
    facilities: facilitiesOf(call, { ...call.query, facilityType: call.query.type ?? '' }).map(facility => ({
      id: facility._id,
      name: facility.name,
      type: facility.facilityType,
      address: facility.address,
      regionCode: facility.regionCode,
      districtCode: facility.districtCode,
      latitude: facility.latitude,
      longitude: facility.longitude,
      status: freshnessOf(facility),
    })),
  }));

  // Counted by facility: a map shows how many there are, and nobody's home.
  serve('getPatientGeo', call => ({
    points: facilitiesOf(call)
      .filter(({ facilityType }) => facilityType === 'hospital' || facilityType === 'clinic')
      .map(facility => ({
        ...idsOf(facility),
        id: facility._id,
        name: facility.name,
        ...placeOf(facility),
        count: patientsOf(call, facility).seen,
        status: freshnessOf(facility),
      }))
      .filter(({ count }) => count > 0),
  }));

  serve('getDiseaseClusters', call => {
    const { from, to } = periodOf(call);
    const facilities = new Map(facilitiesOf(call).map(each => [each._id, each]));
    // Events that diseaseOf gives nothing for are dropped, and getDiseaseMix leaves out the same
    // ones; the totals of both routes are meant to agree. It also allows the assertion below,
    // where rows are grouped by disease.
    const events = eventsOf(call, from, to).filter(event => diseaseOf(event));
    const clusters = [...groupsOf(events, event => event.facilityId)].flatMap(([id, rows]) => {
      const facility = facilities.get(id);
      if (!facility) return [];
      // The disease with the most cases, not the most rows, names the cluster: one row of 9 cases
      // outweighs three rows of 2. The count still covers all diseases of the facility.
      const [leading] = [...groupsOf(rows, row => diseaseOf(row)!)].sort(
        ([, a], [, b]) => cases(b) - cases(a),
      );
      return [{ ...idsOf(facility), ...placeOf(facility), disease: leading?.[0], count: cases(rows) }];
    });
    return { from, to, clusters };
  });

  serve('getMetricByDistrict', call => {
    const { domain = '', metric = '', districtCode } = call.query;
    const count = METRICS[`${domain} ${metric}`];
    // Naming a district goes one level down and groups by village. A facility without a village
    // gets an empty code, which the filter below removes, so its value is missing from the result.
    const areaOf = (facility: ReportingFacility) =>
      districtCode ? (villageOf(facility) ?? '') : facility.districtCode;
    // Testing count here as well empties the list for an unknown metric, which is why count can be
    // asserted further down.
    const groups = [...groupsOf(facilitiesOf(call), areaOf)].filter(([code]) => code && count);
    return groups.map(([code, facilities]) => ({
      ...(districtCode ? { villageCode: code, districtCode } : { districtCode: code }),
      value: sum(facilities, each => count!(call, each)),
    }));
  });
});
