import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { AREAS, COUNTRY_NAMES } from '#servers/sample/surveillance/areas';
import { surveillance } from '#servers/shared/surveillance/routes';

const administrators = { roles: SURVEILLANCE_RIGHTS.administer };

interface Shape {
  countryCode: string;
  isCurrent: boolean;
}

/** What is in a file of boundaries: GeoJSON is read, an archive is taken for the country's usual districts. */
function parsed(bytes: Buffer, countryCode: string, field: string): { found: Fields; geoJson?: unknown } {
  if (bytes.subarray(0, 2).toString() === 'PK') {
    const districts = AREAS.filter(area => area.countryCode === countryCode).map(area => area.name);
    return { found: { districts, featureCount: districts.length } };
  }
  try {
    const geoJson = JSON.parse(bytes.toString()) as { features?: { properties?: Fields }[] };
    const { features } = geoJson;
    if (!Array.isArray(features)) throw new Error('no features');
    const districts = [
      ...new Set(features.map(each => String(each.properties?.[field] ?? '')).filter(Boolean)),
    ];
    if (districts.length === 0)
      return { found: { error: `No shape has the field "${field}"`, featureCount: features.length } };
    return { found: { districts, featureCount: features.length }, geoJson };
  } catch {
    return { found: { error: 'This is neither an archive nor GeoJSON' } };
  }
}

/** Boundaries that administrators send, of which one a country is in use. */
export default surveillance(serve => {
  const shapeOf = (call: Call) => {
    const shape = call.table<Shape>('shapefiles').need(call.params.id);
    const { countries = ['PG'] } = call.user as { countries?: string[] };
    return countries.includes(shape.countryCode) ? shape : refuse(403, 'This file is of another country');
  };
  serve(
    'uploadShapefile',
    call => {
      const [file] = call.files;
      if (!file) return refuse(400, 'Choose a file');
      const countryCode = String(call.body.countryCode || 'ws').toUpperCase();
      const { countries = ['PG'] } = call.user as { countries?: string[] };
      if (!countries.includes(countryCode)) refuse(403, 'Your account does not include this country');
      const { found, geoJson } = parsed(
        file.bytes,
        countryCode,
        String(call.body.districtFieldName || 'name'),
      );
      const now = new Date().toISOString();
      const { geoJson: _shapes, ...shape } = call.table('shapefiles').add({
        countryCode,
        countryName: COUNTRY_NAMES[countryCode],
        originalName: file.name,
        sizeBytes: file.bytes.length,
        isActive: false,
        isCurrent: false,
        ...(found.error === undefined && { parsedAt: now }),
        parsedFeaturesJson: found,
        geoJson,
      }) as Fields;
      return shape;
    },
    administrators,
  );
  serve(
    'activateShapefile',
    call => {
      const { _id, countryCode } = shapeOf(call);
      const table = call.table<Shape>('shapefiles');
      for (const each of table.by('countryCode', countryCode)) {
        const isCurrent = each._id === _id;
        if (each.isCurrent !== isCurrent) table.update(each._id, { isCurrent, isActive: isCurrent });
      }
      return answer({ success: true });
    },
    administrators,
  );
  serve(
    'deleteShapefile',
    call => {
      const { _id, isCurrent } = shapeOf(call);
      if (isCurrent) refuse(409, 'The maps are drawn with this file', { code: 'IN_USE' });
      call.table('shapefiles').remove(_id);
      return answer({ success: true });
    },
    administrators,
  );
});
