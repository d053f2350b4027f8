import type { Feature, FeatureCollection } from 'geojson';
import { useEffect, useState } from 'react';
import { asText, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { centerOf, loadCountryAreas } from '../services/geo/countries';
import { surveillanceApiClient } from '../services/surveillanceApiClient';

type Boundaries = FeatureCollection | Feature;

/** For as long as the page lives: boundaries change once in years. */
const known = new Map<string, Boundaries>();

const isBoundaries = (value: unknown): value is Boundaries =>
  isRecord(value) && (value.type === 'FeatureCollection' || value.type === 'Feature');

async function activeShapes(countryCode: string): Promise<{ isThere: boolean; shapes?: Boundaries }> {
  const files = listOf(await surveillanceApiClient.listShapefiles(), 'shapefiles').filter(isRecord);
  const active = files.find(file => file.countryCode === countryCode && file.isActive === true);
  if (!active) return { isThere: false };
  const answer = await surveillanceApiClient.getShapefile(asText(firstOf(active.id, active._id)));
  const root = inside(answer);
  const shapes = firstOf(root.geoJson, root.geojson, inside(root.data).geoJson, root.data, answer);
  return { isThere: true, shapes: isBoundaries(shapes) ? shapes : undefined };
}

interface Loaded {
  of: string;
  geoJson: Boundaries | null;
  error: string | null;
}

async function load(countryCode: string): Promise<Loaded> {
  // Begun at once: most countries have sent none of their own, and a map waits for this.
  const builtIn = loadCountryAreas(countryCode).then(country => country?.areas ?? null);
  builtIn.catch(() => {});
  try {
    const { isThere, shapes } = await activeShapes(countryCode);
    const geoJson = shapes ?? (await builtIn);
    // A file that could not be read now may be read next time, so nothing is kept in its place.
    if (geoJson && (shapes || !isThere)) known.set(countryCode, geoJson);
    return { of: countryCode, geoJson, error: isThere && !geoJson ? 'No boundaries' : null };
  } catch (error) {
    return {
      of: countryCode,
      geoJson: await builtIn.catch(() => null),
      error: apiErrorMessage(error, ''),
    };
  }
}

const AGAIN_AFTER_MS = 60_000;
/** Several maps and lists of a page ask for the same ones, and a map waits for them. */
const asked = new Map<string, { answer: Promise<Loaded>; at: number }>();

/** Begins before the map itself is there, whose code takes longer. */
export function askBoundaries(countryCode: string): Promise<Loaded> {
  const begun = asked.get(countryCode);
  if (begun && Date.now() - begun.at < AGAIN_AFTER_MS) return begun.answer;
  const answer = load(countryCode);
  asked.set(countryCode, { answer, at: Date.now() });
  void answer.then(({ error }) => error && asked.delete(countryCode));
  return answer;
}

/** The areas of a country: those that its authority has sent, else those that come with the application. */
export function useCountryBoundaries(countryCode: string | null) {
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    if (!countryCode || known.has(countryCode)) return;
    let current = true;
    void askBoundaries(countryCode).then(result => current && setLoaded(result));
    return () => {
      current = false;
    };
  }, [countryCode]);

  const kept = countryCode ? known.get(countryCode) : undefined;
  const own = loaded?.of === countryCode ? loaded : undefined;
  return {
    geoJson: kept ?? own?.geoJson ?? null,
    loading: Boolean(countryCode) && !kept && !own,
    error: own?.error ?? null,
    center: centerOf(countryCode),
  };
}
