import { useState } from 'react';
import { type Fields, listOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { loadCountryAreas } from '../services/geo/countries';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { ownAreaOf } from '../services/surveillanceScope';
import { useGeoScope } from './useGeoScope';

const NONE: readonly Fields[] = [];

/** A region and a district of it, as filters of a screen. Whoever sees one of them alone finds it chosen, and stays there. */
export function useAreaChoice() {
  const { countryCode, geoLevel, geoCodes, isDistrictScoped, isRegionLocked, ownRegion } = useGeoScope();
  const { district: ownDistrict } = ownAreaOf(geoLevel, geoCodes);
  const [region, setRegion] = useState(ownRegion ?? '');
  const [district, setDistrict] = useState(ownDistrict);
  const regions = useLoaded({
    choice: [countryCode],
    load: async signal =>
      listOf(await surveillanceApiClient.getRegions({}, { signal }), 'regions', 'districts'),
  });
  const districts = useLoaded({
    choice: [countryCode, region],
    when: region !== '' || ownDistrict !== '',
    load: async signal => listOf(await surveillanceApiClient.getDistricts(region, { signal }), 'districts'),
  });
  return {
    region,
    district,
    regions: regions.data ?? NONE,
    districts: districts.data ?? NONE,
    /** A district of another region would answer nothing. */
    setRegion: (code: string) => {
      setRegion(code);
      setDistrict(ownDistrict);
    },
    /** Somebody may press a district on the map before a region was chosen. */
    setDistrict: (code: string) => {
      setDistrict(code);
      if (!code || region) return;
      void loadCountryAreas(countryCode).then(country => {
        const own = country?.districtToRegionCode(code);
        if (own) setRegion(own);
      });
    },
    isRegionLocked,
    isDistrictLocked: isDistrictScoped,
    isChosen: region !== (ownRegion ?? '') || district !== ownDistrict,
    clear: () => {
      setRegion(ownRegion ?? '');
      setDistrict(ownDistrict);
    },
    /** For requests; what is not chosen is left out. */
    scope: { ...(region && { regionCode: region }), ...(district && { districtCode: district }) },
  };
}
