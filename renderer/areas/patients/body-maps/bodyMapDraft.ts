import { isDepartmentRefusal, isOfflineError, statusOf, unheardNote } from '#core/http/ApiError';
import { filledFields } from '#core/kit/answers';
import { localMoment, timeNow } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import type { BodyMap, BodyMark, BurnRegion } from '../services/bodyMap';
import type { NewBodyMap } from '../services/bodyMapsService';
import type { AgeBand } from '../services/bodyRegions';
import { bodyMapErrorMessage } from '../shared/body-maps/bodyMapChanges';

/** The visit in which a map is made. */
export interface MapEncounter {
  type?: string | null;
  id?: string | null;
}

/** What both editors know of the map that they make. */
export interface MapFrame {
  baseMap?: BodyMap | null;
  encounter?: MapEncounter | null;
  /** Known from the date of birth. */
  ageGroup?: AgeBand | null;
  /** Chosen by hand where no date of birth is on record. */
  chosenBand?: AgeBand | null;
  notes: string;
}

const numberOrNothing = (value: unknown): number | undefined => {
  const text = String(value ?? '').trim();
  const number = Number(text);
  return text && Number.isFinite(number) ? number : undefined;
};

function frameFields({ baseMap, encounter, ageGroup, chosenBand, notes }: MapFrame) {
  const isInVisit = !baseMap && encounter?.type && encounter.id;
  return {
    notes: notes.trim(),
    // The next version needs the band too: without it a child would be drawn as an adult.
    ageGroup: ageGroup ? undefined : (baseMap?.ageGroup ?? chosenBand ?? undefined),
    supersedesId: baseMap?.id,
    encounterType: isInVisit ? encounter.type! : undefined,
    encounterId: isInVisit ? encounter.id! : undefined,
  };
}

const isNewMark = (mark: BodyMark): boolean => mark.id.startsWith('tmp-');

/** `knownPhotoIds` once the patient's photos have loaded: others were removed since they were pinned. */
export function marksMap(
  kind: 'injury' | 'surgical',
  marks: readonly BodyMark[],
  frame: MapFrame,
  { theatreBookingId, knownPhotoIds }: { theatreBookingId?: string; knownPhotoIds?: ReadonlySet<string> },
): NewBodyMap {
  return filledFields({
    kind,
    marks: marks.map(mark => {
      const photoIds = mark.photoIds?.filter(id => !knownPhotoIds || knownPhotoIds.has(id));
      return filledFields({
        id: isNewMark(mark) ? undefined : mark.id,
        view: mark.view,
        regionId: mark.regionId,
        x: mark.x,
        y: mark.y,
        type: mark.type,
        lengthCm: numberOrNothing(mark.lengthCm),
        widthCm: numberOrNothing(mark.widthCm),
        notes: mark.notes?.trim(),
        photoIds: photoIds?.length ? photoIds : undefined,
      });
    }),
    ...frameFields(frame),
    ...(kind === 'surgical' && { theatreBookingId: theatreBookingId || null }),
  });
}

export interface BurnDraft {
  regions: readonly BurnRegion[];
  /** Local date and time, as the field gives it. */
  burnTime: string;
  weight: string;
}

const FUTURE_TOLERANCE = 5 * 60_000;
const [LIGHTEST, HEAVIEST] = [0.3, 400];

/** The weight in kg that was typed, where somebody can weigh that much. */
export function possibleWeight(weight: string): number | null {
  const kilograms = typedNumber(weight) ?? 0;
  return kilograms >= LIGHTEST && kilograms <= HEAVIEST ? kilograms : null;
}

/** Why a burn map cannot be saved yet, or an empty text. */
export function burnProblem(
  { regions, burnTime, weight }: BurnDraft,
  band: string | null,
  now = timeNow().getTime(),
) {
  if (regions.length === 0) return 'Click on the body to shade at least one burned region.';
  if (!band)
    return "Choose the patient's age group — burn size depends on it and there is no date of birth on record.";
  if (burnTime && new Date(burnTime).getTime() > now + FUTURE_TOLERANCE)
    return 'The time of the burn cannot be in the future.';
  if (weight.trim() && possibleWeight(weight) === null)
    return 'Enter a weight between 0.3 and 400 kg, or leave it blank.';
  return '';
}

/** The field knows whole minutes; a time that nobody changed keeps its seconds. */
const burnedAt = (entered: string, before?: string | null) => {
  if (!entered) return undefined;
  return before && entered === localMoment(before) ? before : new Date(entered).toISOString();
};

export const burnMap = ({ regions, burnTime, weight }: BurnDraft, frame: MapFrame): NewBodyMap =>
  filledFields({
    kind: 'burn' as const,
    burnRegions: regions.map(({ regionId, depth, fraction }) => ({ regionId, depth, fraction })),
    burnTime: burnedAt(burnTime, frame.baseMap?.burnTime),
    weightKg: possibleWeight(weight) ?? undefined,
    ...frameFields(frame),
  });

/** Why the server did not take a map, for the person who made it. */
export function mapSaveError(error: unknown, fallback: string): string {
  if (isOfflineError(error))
    return `You are offline. Body maps can only be saved online.${unheardNote(error)}`;
  if (statusOf(error) === 409 && !isDepartmentRefusal(error))
    return 'Someone saved a newer version of this map. Close this and open the latest one.';
  return bodyMapErrorMessage(error) || fallback;
}
