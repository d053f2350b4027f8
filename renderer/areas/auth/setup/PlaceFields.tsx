/*
 * Asks for an address, coordinates and, where the lists offer them, a region and district. Values
 * are kept in the caller's form; the component itself remembers just whether the map is open.
 * Regions load by country and districts by region, so each choice opens the next. A point
 * confirmed on the map writes coordinates and address back, and passes its country to the caller.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { IconMapPin } from '@tabler/icons-react';
import { useState } from 'react';
import { asNumber } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { MapAddressPicker } from '#ui/inputs/MapAddressPicker';
import { hasOnlineMap } from '#ui/inputs/mapService';
import { NumberField } from '#ui/inputs/NumberField';
import { countryCodeOf } from './countries';
import { listDistricts, listRegions } from './setupLookups';
import type { StepFields } from './useStepForm';

/**
 * The part of a form that this component touches. Coordinates may be text, so they are converted
 * before they reach the map.
 */
interface PlaceValues {
  address: string;
  latitude: number | string;
  longitude: number | string;
  regionCode: string;
  districtCode: string;
}

interface PlaceFieldsProps {
  form: StepFields<PlaceValues>;
  /** What the pin on the map is called. */
  name: string;
  /** Where the step asks for one: its name, or '' as long as none is chosen. */
  country?: string;
  /** Told the country of a point chosen on the map. */
  onCountry?: (name: string) => void;
}

/** Where a new organisation is: its address, its point on the map and, where there are any, its region. */
export function PlaceFields({ form, name, country, onCountry }: PlaceFieldsProps) {
  const { values, field, change } = form;
  // Set by the button, which is drawn just where there is an online map, and reset by closing or
  // confirming.
  const [choosing, setChoosing] = useState(false);
  // '' and undefined differ here. '' means that a country is still to be chosen, so nothing loads;
  // undefined means that the step does not ask for one, and the regions load at once.
  const regions = useLoaded({
    choice: [country],
    // A chosen name is turned into its code, while undefined goes through unchanged.
    load: () => listRegions(country && countryCodeOf(country)),
    when: country !== '',
  });
  // Waits for a region. Choosing another one empties the district in the same change, so no code
  // from the former region stays behind.
  const districts = useLoaded({
    choice: [values.regionCode],
    load: () => listDistricts(values.regionCode),
    when: values.regionCode !== '',
  });
  // The map gets a starting point when both are numbers. The test is against undefined, so 0, on
  // the equator or the prime meridian, still counts.
  const [lat, lng] = [asNumber(values.latitude), asNumber(values.longitude)];
  return (
    <>
      <TextInput size="md" label="Address" autoComplete="street-address" {...field('address')} />
      <div className="setup-two">
        <NumberField
          size="md"
          label="Latitude"
          placeholder="-9.443800"
          min={-90}
          max={90}
          {...field('latitude')}
        />
        <NumberField
          size="md"
          label="Longitude"
          placeholder="147.180300"
          min={-180}
          max={180}
          {...field('longitude')}
        />
      </div>
      {hasOnlineMap() && (
        <Button variant="default" leftSection={<IconMapPin size={18} />} onClick={() => setChoosing(true)}>
          Set the location on the map
        </Button>
      )}
      {Boolean(regions.data?.length) && (
        <div className="setup-two">
          <Select
            size="md"
            label="Region"
            placeholder="Optional"
            searchable
            clearable
            data={regions.data}
            {...field('regionCode')}
            value={values.regionCode || null}
            onChange={code => change({ regionCode: code ?? '', districtCode: '' })}
          />
          <Select
            size="md"
            label="District"
            placeholder="Optional"
            searchable
            clearable
            disabled={!values.regionCode}
            data={districts.data ?? []}
            {...field('districtCode')}
            value={values.districtCode || null}
            onChange={code => change({ districtCode: code ?? '' })}
          />
        </div>
      )}
      <MapAddressPicker
        open={choosing}
        initial={lat === undefined || lng === undefined ? undefined : { lat, lng }}
        facilityName={name}
        onClose={() => setChoosing(false)}
        onConfirm={place => {
          const { latitude, longitude, formattedAddress, country } = place;
          // The coordinates are replaced every time, but a typed address wins: 'Bay Road' stays,
          // and the map's wording is used when the field is empty.
          change({ latitude, longitude, address: values.address || formattedAddress });
          // The country is not among this form's own values, so the caller decides whether to take
          // it.
          if (country) onCountry?.(country);
          setChoosing(false);
        }}
      />
    </>
  );
}
