/*
 * Registers the routes for regions, districts, villages, facility lookups and shapefiles, and the
 * one that moves a facility to a new position. The reading routes for regions, districts and
 * facilities start from facilitiesOf, so that what a caller is offered follows from the facilities
 * in their scope. Facilities and shapefiles are laid down as sample tables, which later calls read
 * through call.table. Moving a facility writes to the facilities table, after checks on the old
 * place, the position and the new place.
 */
import { loadCountryAreas } from '#areas/surveillance/services/geo/countries';
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, listed, refuse } from '#servers/kit/answers';
import { sampleId } from '#servers/kit/sample';
import { holdsTyped } from '#servers/kit/searchText';
import { AREAS, COUNTRY_NAMES, REGIONS } from '#servers/sample/surveillance/areas';
import { facilities, type ReportingFacility } from '#servers/sample/surveillance/facilities';
import { villagesOf } from '#servers/sample/surveillance/villages';
import { surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf, includesCountry, maySee } from '#servers/shared/surveillance/scope';

/** Where the facilities lie, and by which areas everything is counted. */
export default surveillance((serve, server) => {
  server.sample('facilities', facilities);

  serve('getRegions', call => {
    const country = countryOf(call);
    // The empty filter stands where other routes hand over the query, so a filter in the request
    // doesn't shorten the list of regions to choose from. A region without a facility in the
    // caller's scope is left out.
    const seen = new Set(facilitiesOf(call, {}).map(each => each.regionCode));
    return REGIONS.filter(region => region.countryCode === country && seen.has(region.code));
  });
  serve('getDistricts', call => {
    const country = countryOf(call);
    const { regionCode } = call.query;
    // The cheap comparisons come first, because the last condition asks for the facilities anew
    // for each area that gets that far. A missing regionCode lets the districts of the whole
    // country through.
    return AREAS.filter(
      area =>
        area.countryCode === country &&
        (!regionCode || area.regionCode === regionCode) &&
        facilitiesOf(call, {}).some(each => each.districtCode === area.code),
    ).map(({ code, name, regionCode: region, countryCode }) => ({
      code,
      name,
      regionCode: region,
      countryCode,
    }));
  });
  serve('getVillages', call => {
    const area = AREAS.find(each => each.code === call.query.districtCode);
    // An unknown or missing district code gives an empty list and no error.
    if (!area) return { villages: [] };
    return { villages: villagesOf(area) };
  });
  serve('getFacilityLookup', call => {
    const { type = '', search = '', limit = '500' } = call.query;
    // Callers may say "laboratory", but the rows are compared by "lab". An empty type stays empty
    // and lets all types through.
    const wanted = type === 'laboratory' ? 'lab' : type;
    const rows = facilitiesOf(call).filter(
      each => (!wanted || each.facilityType === wanted) && holdsTyped(each.name, search),
    );
    // The cut comes after the filter, so the limit counts matches and not facilities looked at.
    // Query values are text, hence the default '500' and the conversion here.
    return rows.slice(0, Number(limit)).map(({ _id, name, facilityType, regionCode, districtCode }) => ({
      id: _id,
      name,
      facilityType,
      regionCode,
      districtCode,
    }));
  });
  serve(
    'setFacilityLocation',
    async call => {
      const table = call.table<ReportingFacility>('facilities');
      const facility = table.need(call.params.id);
      // Both the country and the narrower area have to fit before anything in the body is looked
      // at. Nothing returns after refuse, so the steps below rely on it ending the call.
      if (!includesCountry(call, facility.countryCode) || !maySee(call, facility))
        refuse(403, 'This facility is outside your area');
      const latitude = Number(call.body.latitude);
      const longitude = Number(call.body.longitude);
      // The condition is written as a negated "within range" on purpose: a missing latitude
      // becomes NaN, for which each comparison is false, so it is refused. Testing for "greater
      // than 90" instead would let NaN through. The limits themselves, 90 and 180, are accepted.
      if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) refuse(400, 'This is not a position');
      // Whoever only corrects a position doesn't name the district: it is the one in which the place lies.
      const country = await loadCountryAreas(facility.countryCode);
      // A district named in the body wins over the one worked out from the position. If the
      // country has no areas to load, the code stays undefined.
      const code = call.body.districtCode || country?.assignDistrictCode(latitude, longitude);
      const area = AREAS.find(each => each.code === code);
      // Else a slip of the finger would take it out of its author's sight, and nobody there could bring it back.
      if (area && !maySee(call, { ...facility, regionCode: area.regionCode, districtCode: area.code }))
        refuse(403, `${area.name} is outside your area`);
      // Without a known area this is undefined, and spreading it below adds nothing: the position
      // changes while district and region stay as they were. With an area, all three fields change
      // together, so that code, name and region don't drift apart.
      const moved = area && {
        districtCode: area.code,
        districtName: area.name,
        regionCode: area.regionCode,
      };
      return table.update(facility._id, { latitude, longitude, ...moved });
    },
    { roles: SURVEILLANCE_RIGHTS.decide },
  );

  // One of them is in use; the other could not be read when it was sent.
  server.sample('shapefiles', sample => [
    {
      _id: sampleId('shapefile', 1),
      countryCode: 'PG',
      countryName: COUNTRY_NAMES.PG,
      originalName: 'png-provinces-2025.zip',
      isActive: true,
      isCurrent: true,
      sizeBytes: 1_482_240,
      createdAt: sample.time(-140, 9, 11),
      parsedAt: sample.time(-140, 9, 12),
      parsedFeaturesJson: {
        districts: AREAS.filter(each => each.countryCode === 'PG').map(each => each.name),
        featureCount: 22,
      },
    },
    {
      _id: sampleId('shapefile', 2),
      countryCode: 'WS',
      countryName: COUNTRY_NAMES.WS,
      originalName: 'samoa-draft.zip',
      isActive: false,
      isCurrent: false,
      sizeBytes: 22_118,
      createdAt: sample.time(-20, 15, 40),
      parsedFeaturesJson: { error: 'The archive holds no .shp file' },
    },
  ]);
  serve('listShapefiles', call => {
    // A user without a list of countries is treated as one of PG. The rows are sorted newest first
    // by comparing createdAt as text, which needs all of them in one sortable format.
    const { countries = ['PG'] } = call.user as { countries?: string[] };
    return listed(
      call
        .table<{ countryCode: string; createdAt: string }>('shapefiles')
        .all()
        .filter(each => countries.includes(each.countryCode))
        .sort((a, b) => b.createdAt.localeCompare(a.createdAt)),
    );
  });
  serve('getShapefile', call => {
    const { geoJson } = call.table<{ geoJson?: object }>('shapefiles').need(call.params.id);
    // Without shapes of its own a country is drawn from those that the application brings along.
    return answer({ success: true, data: geoJson ?? null });
  });
});
