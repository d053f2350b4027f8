/*
 * Frames the facility map with its tabs, its choice of region and district, a panel of layers and
 * a legend. The parent owns the facilities, the tab and the region; the card keeps the layer
 * settings and hands them down to the map, which is loaded separately. Presses on the map come
 * back as a district code or, while a facility is being placed, as coordinates. A base map that
 * fails comes back too, and the card then falls back to the plain one and says so.
 */
import { ActionIcon, Button, Checkbox, Group, Loader, Select, Tooltip } from '@mantine/core';
import { IconArrowsMaximize, IconStack2 } from '@tabler/icons-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { twoDigits } from '#core/kit/words';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Awaited, screen } from '#ui/shell/screen';
import { readCountryCode } from '../services/surveillanceScope';
import { askBoundaries } from '../shared/useCountryBoundaries';
import { areaOptions } from './areaOptions';
import { type BaseStyle, baseStyles, PLAIN } from './baseStyles';
import { FACILITY_MARKER_STYLES, facilityTypeOf } from './mapVocabulary';
import type { MapMarker, SurveillanceMapProps } from './SurveillanceMap';
import './regions-map.css';

// The map library is as large as all the rest of a page: figures come first.
const SurveillanceMap = screen<SurveillanceMapProps>(() => {
  // The boundaries are asked for at the same moment as the code of the map, so that neither waits
  // for the other. The answer is not used here, and without a country nothing is asked.
  const country = readCountryCode();
  if (country) void askBoundaries(country);
  return import('./SurveillanceMap').then(module => module.SurveillanceMap);
});

const TABS = ['Hospitals', 'Clinics', 'Labs', 'Pharmacies'];
/**
 * Leads from the title of a tab to its key in tabCounts. A tab that is not listed here shows no
 * count.
 */
const COUNT_KEYS: Readonly<Record<string, string>> = {
  Hospitals: 'hospitals',
  Clinics: 'clinics',
  Labs: 'labs',
  Pharmacies: 'pharmacies',
};
/** Each marker is a facility, so their number is all that can be coloured by. */
const METRICS = ['Facilities'];

export interface PlacingFacility {
  facility?: { name?: string };
}

export interface RegionsMapCardProps {
  locations: readonly MapMarker[];
  activeTab: string;
  onTabChange: (tab: string) => void;
  tabs?: readonly string[];
  tabCounts?: Readonly<Record<string, number>>;
  regions?: readonly Fields[];
  selectedRegion?: string;
  onRegionChange?: (region: string) => void;
  districts?: readonly Fields[];
  selectedDistrict?: string;
  onDistrictChange?: (district: string) => void;
  onOpenFullMap?: () => void;
  /** Somebody looks for the place of this facility: the next press on the map tells it. */
  placingFacility?: PlacingFacility;
  onPlaceLocation?: (lng: number, lat: number) => void;
  onCancelPlacement?: () => void;
  /** Why no facilities are there, where they could not be loaded. */
  failed?: string;
}

/**
 * One array for all renders: a fresh [] each time would look like new data to every memo that
 * depends on it.
 */
const NONE: never[] = [];

/** How many facilities lie in each district, of those that have a place. */
function facilitiesByDistrict(locations: readonly MapMarker[]) {
  const counts = new Map<string, number>();
  for (const place of locations) {
    // The district's code goes first, the region's stands in for it. Three placed facilities with
    // the code A and one with B give A 3 and B 1; one without any code is left out.
    const code = asText(firstOf(place.districtCode, place.regionCode));
    // Compared with undefined, because 0 is a valid coordinate.
    if (code && asNumber(place.lng) !== undefined && asNumber(place.lat) !== undefined)
      counts.set(code, (counts.get(code) ?? 0) + 1);
  }
  return [...counts].map(([code, value]) => ({ code, value }));
}

/** Undefined while they load: their room stays free. */
const countOf = (tab: string, counts: Readonly<Record<string, number>> | undefined) => {
  const key = COUNT_KEYS[tab];
  // Null means that this tab never has a count, undefined that the counts are still on their way.
  // Once they are there, a missing key counts as 0.
  if (!key) return null;
  return counts && twoDigits(counts[key] ?? 0);
};

/** Where the facilities of one kind are, and which of them are silent. */
export function RegionsMapCard(props: RegionsMapCardProps) {
  const { locations, activeTab, onTabChange, tabs = TABS, tabCounts, onOpenFullMap, failed } = props;
  const { regions = NONE, selectedRegion = '', onRegionChange, districts = NONE, onDistrictChange } = props;
  const { placingFacility, onPlaceLocation, onCancelPlacement } = props;
  const [layersOpen, setLayersOpen] = useState(false);
  const [base, setBase] = useState<BaseStyle>(PLAIN);
  // Keeps the name of the base map that failed, because by the time the message is shown the base
  // is already the plain one.
  const [baseFailed, setBaseFailed] = useState<BaseStyle>();
  const [colours, setColours] = useState(false);
  const [metric, setMetric] = useState(METRICS[0]!);
  const [heat, setHeat] = useState(false);
  const [ownDistrict, setOwnDistrict] = useState('');
  // With onDistrictChange the parent owns the choice and only its selectedDistrict counts; without
  // it the card goes by its own state.
  const district = onDistrictChange ? (props.selectedDistrict ?? '') : ownDistrict;
  // Writes to both places, so that a press on the map works whether or not the parent keeps the
  // district. An empty code takes the choice back.
  const chooseDistrict = (code: string) => {
    setOwnDistrict(code);
    onDistrictChange?.(code);
  };
  const place = useRef<HTMLDivElement>(null);
  // The effect depends on this flag and not on the object: a parent that passes a new but equal
  // object on each render does not make the page scroll again.
  const isPlacing = Boolean(placingFacility);
  useEffect(() => {
    // Whoever is to press on the map has to see it.
    if (isPlacing) place.current?.scrollIntoView({ block: 'center' });
  }, [isPlacing]);
  // Counted only while the colours are on. Otherwise the shared empty array goes to the map, and
  // new locations do not change it.
  const counts = useMemo(() => (colours ? facilitiesByDistrict(locations) : NONE), [colours, locations]);
  // The 1 covers an empty list, where Math.max alone would give -Infinity. The map sets the top of
  // its colours by the same rule, so the legend names the number that has the darkest one.
  const most = Math.max(1, ...counts.map(({ value }) => value));

  return (
    <PageCard
      title="GIS Layers"
      flush
      tools={
        <Group gap="xs" wrap="nowrap">
          <ViewTabs
            label="Facilities on the map"
            value={activeTab}
            onChange={onTabChange}
            options={tabs.map(tab => ({ value: tab, label: tab, count: countOf(tab, tabCounts) }))}
          />
          <Tooltip label="GIS Layers">
            <ActionIcon
              aria-label="GIS"
              aria-expanded={layersOpen}
              onClick={() => setLayersOpen(!layersOpen)}
              variant={layersOpen ? 'light' : 'subtle'}
            >
              <IconStack2 size={18} />
            </ActionIcon>
          </Tooltip>
          {onOpenFullMap && (
            <Tooltip label="Open Map Analytics">
              <ActionIcon aria-label="Expand map" onClick={onOpenFullMap}>
                <IconArrowsMaximize size={18} />
              </ActionIcon>
            </Tooltip>
          )}
        </Group>
      }
    >
      <div className="rm-layers">
        {regions.length > 0 ? (
          <Select
            size="xs"
            w={140}
            aria-label="Region"
            allowDeselect={false}
            data={[{ value: '', label: 'All Regions' }, ...areaOptions(regions, 'region')]}
            value={selectedRegion}
            onChange={region => {
              // An empty text stands for all regions, as in the first option.
              onRegionChange?.(region ?? '');
              // The chosen district belonged to the former region, so it is taken back with every
              // change of region.
              onDistrictChange?.('');
            }}
          />
        ) : (
          <span>Location</span>
        )}
        {selectedRegion && districts.length > 0 && (
          <Select
            size="xs"
            w={150}
            aria-label="District"
            allowDeselect={false}
            data={[{ value: '', label: 'All Districts' }, ...areaOptions(districts, 'district')]}
            value={district}
            onChange={code => onDistrictChange?.(code ?? '')}
          />
        )}
      </div>
      {layersOpen && (
        <div className="rm-layers">
          <span>Base map:</span>
          <Button.Group>
            {baseStyles().map(each => (
              <Button
                key={each}
                size="compact-xs"
                variant={each === base ? 'light' : 'default'}
                aria-pressed={each === base}
                onClick={() => {
                  // A new choice takes the former message away; if this base map fails as well,
                  // onBaseFailed sets it again.
                  setBaseFailed(undefined);
                  setBase(each);
                }}
              >
                {each}
              </Button>
            ))}
          </Button.Group>
          <Checkbox
            size="xs"
            label="Choropleth"
            checked={colours}
            onChange={event => setColours(event.currentTarget.checked)}
          />
          {colours && (
            <>
              <span>Metric:</span>
              {METRICS.map(each => (
                <Button
                  key={each}
                  size="compact-xs"
                  variant={each === metric ? 'light' : 'default'}
                  aria-pressed={each === metric}
                  onClick={() => setMetric(each)}
                >
                  {each}
                </Button>
              ))}
            </>
          )}
          <Checkbox
            size="xs"
            label="Heatmap"
            checked={heat}
            onChange={event => setHeat(event.currentTarget.checked)}
          />
        </div>
      )}
      <div className="rm-map" ref={place}>
        <Awaited fallback={<Loader size="sm" className="rm-loading" aria-label="The map is being drawn" />}>
          <SurveillanceMap
            markers={locations}
            mode="facilities"
            mapStyle={base}
            onBaseFailed={() => {
              // Here base is still the one this render was made with, the one that failed;
              // switching to the plain one below does not change it. Its button is then no longer
              // pressed, so choosing it again is a real change and starts another try.
              setBaseFailed(base);
              setBase(PLAIN);
            }}
            showChoropleth={colours}
            choroplethData={counts}
            choroplethMetric={metric}
            showHeatmap={heat}
            selectedDistrict={district}
            onDistrictClick={code => chooseDistrict(code === district ? '' : code)}
            placementActive={isPlacing}
            onMapPlacementClick={onPlaceLocation}
          />
        </Awaited>
        {placingFacility && (
          <div className="rm-over rm-placing" role="status">
            <span>
              📍 Click on the map to place <b>{placingFacility.facility?.name || 'this facility'}</b>
            </span>
            <Button size="compact-sm" variant="default" onClick={onCancelPlacement}>
              Cancel
            </Button>
          </div>
        )}
        {(failed || baseFailed) && !placingFacility && (
          <div className="rm-over rm-placing" role="alert">
            {failed || `The base map "${baseFailed}" could not be loaded: this is the plain one.`}
          </div>
        )}
        <div className="rm-over rm-legend">
          {colours && (
            <span>
              <i className="rm-ramp" /> {metric}, at most {most}
            </span>
          )}
          <span>
            <i
              className="rm-dot"
              style={{ background: FACILITY_MARKER_STYLES[facilityTypeOf(activeTab) ?? 'hospital'].color }}
            />{' '}
            Reporting
          </span>
          <span>
            <i className="rm-dot" data-offline /> Offline for more than 72 h
          </span>
        </div>
      </div>
    </PageCard>
  );
}
