/*
 * Holds the country, level and area codes a person works with in a React context, and hands them
 * out through `useGeoScope`. `GeoScopeProvider` starts from what `surveillanceScope` reads, then
 * effects ask the server for the rest: a missing country from the profile, the regions of the
 * country, and the countries on offer. `setCountryCode` and `setGeoLevel` store what they change
 * besides setting the state. The flags are derived from level and codes when the scope is rebuilt,
 * so they cannot drift from them.
 */
import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { COUNTRY_NAMES } from '../services/geo/countries';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import {
  type GeographyLevel,
  readCountryCode,
  readCountryName,
  readGeoCodes,
  readGeoLevel,
  storeCountry,
  storeGeoLevel,
} from '../services/surveillanceScope';

export { GEOGRAPHY_LEVELS, type GeographyLevel } from '../services/surveillanceScope';

export interface Country {
  code: string;
  name: string;
}

/** A region or district, as the server lists them. */
export interface GeoArea {
  code: string;
  name: string;
}

export interface GeoScope {
  countryCode: string | null;
  countryName: string;
  setCountryCode: (code: string, name?: string) => void;
  countries: readonly Country[];
  geoLevel: GeographyLevel;
  setGeoLevel: (level: GeographyLevel) => void;
  geoCodes: readonly string[];
  /** The regions or districts of the country. */
  districts: readonly GeoArea[];
  selectedDistrict: string | null;
  setSelectedDistrict: (code: string | null) => void;
  selectedFacility: string | null;
  setSelectedFacility: (id: string | null) => void;
  /**
   * Also true at facility level, unlike `isDistrictScope`, which holds at district level alone.
   */
  isDistrictScoped: boolean;
  isFacilityScoped: boolean;
  /**
   * `null` at country level, where nothing is narrowed.
   */
  userScope: { geoLevel: GeographyLevel; geoCodes: readonly string[] } | null;
  isNationalScope: boolean;
  isDistrictScope: boolean;
  isFacilityScope: boolean;
  /** The region of whoever sees one alone: chosen for them everywhere, and locked. */
  ownRegion: string | null;
  /** Whoever sees a part of the country alone chooses no region. */
  isRegionLocked: boolean;
  loading: boolean;
}

const Scope = createContext<GeoScope | null>(null);

/** Where the person works: a country, and perhaps only a part of it. */
export function useGeoScope(): GeoScope {
  const scope = use(Scope);
  if (!scope) throw new Error('useGeoScope needs a GeoScopeProvider around it.');
  return scope;
}

const areaOf = (row: Fields): GeoArea => {
  const code = asText(firstOf(row.code, row.districtCode, row.id));
  return { code, name: asText(row.name) || code };
};

interface GeoScopeProviderProps {
  user?: object | null;
  children: ReactNode;
}

export function GeoScopeProvider({ user, children }: GeoScopeProviderProps) {
  const [countryCode, setCode] = useState(readCountryCode);
  const [keptName, setKeptName] = useState(readCountryName);
  const [names, setNames] = useState<Readonly<Record<string, string>>>(COUNTRY_NAMES);
  const [countries, setCountries] = useState<readonly Country[]>([]);
  const [geoLevel, setLevel] = useState(readGeoLevel);
  // Has no setter: the codes read on mount stay, even after `setCountryCode` has put the level to
  // 'country'.
  const [geoCodes] = useState(readGeoCodes);
  // `of` names the country whose rows these are, so that rows of the former one can be told apart
  // after a switch.
  const [areas, setAreas] = useState<{ of: string; rows: readonly GeoArea[] }>();
  const [selectedDistrict, setSelectedDistrict] = useState<string | null>(null);
  const [selectedFacility, setSelectedFacility] = useState<string | null>(null);

  // Clears the district and the facility, which belonged to the former country, and widens the
  // level to 'country'. Without a `name`, `keptName` becomes empty and the name shown comes from
  // `names`, or else is the code itself.
  const setCountryCode = useCallback((code: string, name?: string) => {
    setCode(code);
    setKeptName(name ?? '');
    setSelectedDistrict(null);
    setSelectedFacility(null);
    setLevel('country');
    storeGeoLevel('country');
    storeCountry(code, name);
    if (name) setNames(known => ({ ...known, [code]: name }));
  }, []);
  const setGeoLevel = useCallback((level: GeographyLevel) => {
    setLevel(level);
    storeGeoLevel(level);
  }, []);

  const isThere = Boolean(user);
  // Asks only while somebody is signed in and no country is known; once the code is set, the next
  // run returns at once.
  useEffect(() => {
    if (countryCode || !isThere) return;
    let current = true;
    surveillanceApiClient
      .getProfile()
      .then(answer => {
        const profile = isRecord(answer) && isRecord(answer.data) ? answer.data : inside(answer);
        const code = asText(firstOf(profile.countryIso2, profile.countryCode));
        if (!current || !code) return;
        // Only the country was missing: whoever sees a district alone goes on seeing that.
        const name = asText(profile.country);
        storeCountry(code, name);
        setKeptName(name);
        setCode(code);
      })
      // Without a country the server answers for that of the session.
      .catch(() => {});
    return () => {
      current = false;
    };
  }, [countryCode, isThere]);

  // A failed request keeps an empty list under this country, so `loading` ends all the same.
  // `current` stops a late answer for the former country from replacing the rows of the new one.
  useEffect(() => {
    if (!countryCode) return;
    let current = true;
    const keep = (rows: readonly GeoArea[]) => current && setAreas({ of: countryCode, rows });
    surveillanceApiClient.getRegions().then(
      answer => keep(listOf(answer, 'regions').filter(isRecord).map(areaOf)),
      () => keep([]),
    );
    return () => {
      current = false;
    };
  }, [countryCode]);

  // The effect below reads the names through this ref. As a dependency, `names` would restart it
  // after each answer that lists a country, since `setNames` makes a new object, and the list
  // would be asked for without end.
  const nameOf = useRef(names);
  nameOf.current = names;
  useEffect(() => {
    let current = true;
    const only = () =>
      countryCode ? [{ code: countryCode, name: nameOf.current[countryCode] ?? countryCode }] : [];
    surveillanceApiClient.listShapefiles().then(
      answer => {
        const found = new Map<string, string>();
        for (const file of listOf(answer, 'shapefiles').filter(isRecord)) {
          const code = asText(file.countryCode);
          // The first file of a country decides its name; later ones are skipped even where the
          // first had no `countryName`.
          if (code && !found.has(code))
            found.set(code, asText(file.countryName) || (nameOf.current[code] ?? code));
        }
        if (!current || found.size === 0) return;
        setNames(known => ({ ...known, ...Object.fromEntries(found) }));
        // A server may tell only of the country that is looked at: nobody gets stuck in it.
        setCountries(before => [
          ...[...found].map(([code, name]) => ({ code, name })),
          ...before.filter(({ code }) => !found.has(code)),
        ]);
      },
      () => current && setCountries(before => (before.length > 0 ? before : only())),
    );
    return () => {
      current = false;
    };
  }, [countryCode]);

  // Rows of another country count as none until the right ones arrive. The memo also keeps the
  // empty array the same one between renders, so the effect below does not run again for nothing.
  const districts = useMemo(
    () => (areas && areas.of === countryCode ? areas.rows : []),
    [areas, countryCode],
  );
  const isDistrictScoped = geoLevel === 'district' || geoLevel === 'facility';
  // Waits for the list, then selects the first area whose code is among the person's own. Where
  // none matches, `geoCodes[0]` is taken as it stands.
  useEffect(() => {
    if (!isDistrictScoped || districts.length === 0 || geoCodes.length === 0) return;
    const own = districts.find(({ code }) => geoCodes.includes(code));
    setSelectedDistrict(own?.code ?? geoCodes[0] ?? null);
  }, [isDistrictScoped, districts, geoCodes]);

  // `loading` compares countries and needs no flag of its own: on a switch from PG to WS,
  // `areas.of` is still PG, so it is true in that very render, before the effect has asked.
  const scope = useMemo<GeoScope>(
    () => ({
      countryCode,
      countryName: keptName || (countryCode ? (names[countryCode] ?? countryCode) : ''),
      setCountryCode,
      countries,
      geoLevel,
      setGeoLevel,
      geoCodes,
      districts,
      selectedDistrict,
      setSelectedDistrict,
      selectedFacility,
      setSelectedFacility,
      isDistrictScoped,
      isFacilityScoped: geoLevel === 'facility',
      userScope: geoLevel === 'country' ? null : { geoLevel, geoCodes },
      isNationalScope: geoLevel === 'country',
      isDistrictScope: geoLevel === 'district',
      isFacilityScope: geoLevel === 'facility',
      ownRegion: geoLevel === 'region' ? (geoCodes[0] ?? null) : null,
      isRegionLocked: isDistrictScoped || (geoLevel === 'region' && geoCodes.length > 0),
      loading: Boolean(countryCode) && areas?.of !== countryCode,
    }),
    [
      countryCode,
      keptName,
      names,
      setCountryCode,
      countries,
      geoLevel,
      setGeoLevel,
      geoCodes,
      districts,
      selectedDistrict,
      selectedFacility,
      isDistrictScoped,
      areas,
    ],
  );
  return <Scope value={scope}>{children}</Scope>;
}
