import { asNumber, asText, type Fields, inside } from '#core/kit/answers';
import { flag, number, type RecordBy, recordReader, text } from '#core/kit/records';

/** A file of boundaries that somebody has sent, and what the server found in it. */
export const shapefileOf = recordReader('shapefile', {
  originalName: text('originalName'),
  countryCode: text('countryCode'),
  sizeBytes: number('sizeBytes'),
  createdAt: text('createdAt'),
  parsedAt: text('parsedAt'),
  isCurrent: flag('isCurrent', 'isActive'),
  /** Why it could not be read; empty where it could. */
  error: text('parsedFeaturesJson.error'),
  districts: (file: Fields) => {
    const { districts } = inside(file.parsedFeaturesJson);
    return Array.isArray(districts) ? districts.map(asText) : undefined;
  },
  featureCount: (file: Fields) => asNumber(inside(file.parsedFeaturesJson).featureCount),
});
export type ShapefileRecord = RecordBy<typeof shapefileOf>;
