/*
 * Turns markers, district figures and boundaries into what MapView can draw: sources and layers in
 * an overlay, pins for facilities and patients, a box to begin with and a popup. Cases of diseases
 * do not become pins but points of a clustered source. A press comes back either through a pin or
 * through the features under the pointer, opens or closes the popup kept here, and is passed on to
 * the parent. Where no such map can be drawn, AreaDrawing shows the same areas and pins.
 */
import type { FeatureCollection } from 'geojson';
import type { MapGeoJSONFeature } from 'maplibre-gl';
import { useMemo, useState } from 'react';
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { boxOf } from '../services/geo/shapes';
import { useCountryBoundaries } from '../shared/useCountryBoundaries';
import { useGeoScope } from '../shared/useGeoScope';
import { AreaDrawing } from './AreaDrawing';
import { type BaseStyle, PLAIN } from './baseStyles';
import { lookOf, neighbours } from './looks';
import { type MapHover, type MapPopup, MapView } from './MapView';
import { FACILITY_MARKER_STYLES } from './mapVocabulary';
import { collection, type Overlay, pointFeature, underWater } from './overlay';
import type { MapPin } from './pins';

/** A facility, a patient or a place with cases, with whatever else its server tells of it. */
export type MapMarker = Fields;

export interface AreaDatum {
  /** The district's code. */
  code: string;
  /**
   * A district without an entry counts as 0.
   */
  value: number;
}

export interface SurveillanceMapProps {
  markers?: readonly MapMarker[];
  mode?: 'facilities' | 'patients' | 'diseases';
  height?: string | number;
  mapStyle?: BaseStyle;
  onBaseFailed?: () => void;
  showBoundary?: boolean;
  showChoropleth?: boolean;
  choroplethData?: readonly AreaDatum[];
  choroplethMetric?: string;
  showHeatmap?: boolean;
  /**
   * Without one, the user's own district is marked, if there is one.
   */
  selectedDistrict?: string | null;
  /**
   * The properties are those of the boundary, but an empty object when the press came from the
   * simple drawing.
   */
  onDistrictClick?: (code: string, properties: Fields) => void;
  onMarkerClick?: (marker: MapMarker) => void;
  /**
   * Takes effect only together with onMapPlacementClick. While it lasts, a press on the map's
   * ground gives its coordinates and neither opens a popup nor chooses a district.
   */
  placementActive?: boolean;
  onMapPlacementClick?: (lng: number, lat: number) => void;
}

/**
 * From few to many, spread evenly between 0 and the highest value.
 */
const RAMP = ['#F0FDFA', '#99F6E4', '#2DD4BF', '#0D9488', '#115E59'];
const CASES = '#F97316';
/**
 * Shared by all renders, so that missing props do not make the memos below run anew.
 */
const NONE: never[] = [];

type Placed = MapMarker & { lng: number; lat: number };

/** Only what has a place: map libraries fail on others. */
const placed = (markers: readonly MapMarker[]): Placed[] =>
  markers.flatMap(marker => {
    const [lng, lat] = [asNumber(marker.lng), asNumber(marker.lat)];
    // Text that is no number and values out of range fall out here, such as a pair in the wrong
    // order with a latitude of -172. A coordinate of 0 stays, as it is compared with undefined.
    const isThere = lng !== undefined && lat !== undefined && Math.abs(lat) <= 90 && Math.abs(lng) <= 180;
    // The numbers are written over the marker's own values, so that all later code can count on
    // them.
    return isThere ? [{ ...marker, lng, lat }] : [];
  });

function popupOf(marker: Placed, offset: number): MapPopup {
  const count = asNumber(marker.count);
  // The first line becomes the title. The dash keeps that place filled: empty lines are dropped at
  // the end, and without it the type would move up and become the title.
  const lines = [
    asText(firstOf(marker.name, marker.disease, marker.id)) || '—',
    inWords(marker.type),
    inWords(marker.status).replace(/\b[a-z]/g, letter => letter.toUpperCase()),
    count === undefined ? '' : `Cases: ${count.toLocaleString('en')}`,
  ];
  return { lng: marker.lng, lat: marker.lat, offset, lines: lines.filter(Boolean) };
}

/**
 * Stops are pairs in one flat list, an input and then its result, and the inputs have to ascend.
 * Without a second argument the feature's value decides; the heatmap passes the zoom or its
 * density instead.
 */
const linear = (stops: readonly (number | string)[], by: string[] = ['get', 'value']) =>
  ['interpolate', ['linear'], by, ...stops] as never;

interface Drawn
  extends Required<
    Pick<
      SurveillanceMapProps,
      'showBoundary' | 'showChoropleth' | 'showHeatmap' | 'mode' | 'choroplethMetric'
    >
  > {
  base: BaseStyle;
  country: string | null;
  areas: FeatureCollection;
  data: readonly AreaDatum[];
  points: readonly Placed[];
  selected: string;
}

function overlayOf(drawn: Drawn): Overlay {
  const { base, country, areas, data, points, selected, mode } = drawn;
  const look = lookOf(base);
  const values = new Map(data.map(({ code, value }) => [code, value]));
  // At least 1, because with 0 all five stops of the ramp would fall together and the library
  // demands ascending ones. With a highest value of 8 they lie at 0, 2, 4, 6 and 8.
  const most = Math.max(1, ...values.values());
  // Joins the figures to the boundaries by district code. The areas are copied, since the loaded
  // boundaries are used again for the next overlay. The metric's name travels along, because the
  // box under the pointer reads all its words from the feature.
  const coloured = areas.features.map(area => ({
    ...area,
    properties: {
      ...area.properties,
      value: values.get(asText(area.properties?.code)) ?? 0,
      metric: drawn.choroplethMetric,
    },
  }));
  // The place moves into the geometry and the rest stays as properties; a press on such a point
  // has to put the two together again.
  const features = points.map(({ lng, lat, ...rest }) => pointFeature({ lng, lat }, rest));
  const ground = neighbours(base, country);
  const isSelected = ['==', ['get', 'code'], selected] as never;
  // Layers are hidden rather than left out, so the list keeps the same ids in the same order
  // whichever switches are on.
  const shown = (isShown: boolean) => ({ visibility: isShown ? ('visible' as const) : ('none' as const) });
  // On the plain base the land has to be painted white by this overlay. On the others it stays
  // transparent, so that the base map shows through and the districts can still be pressed.
  const isPlain = base === PLAIN;
  return {
    sources: {
      ...ground.sources,
      choropleth: { type: 'geojson', data: collection(coloured) },
      'heatmap-src': { type: 'geojson', data: collection(drawn.showHeatmap ? features : NONE) },
      'disease-clusters': {
        type: 'geojson',
        data: collection(mode === 'diseases' ? features : NONE),
        cluster: true,
        clusterMaxZoom: 14,
        clusterRadius: 50,
      },
    },
    layers: [
      ...ground.layers,
      {
        // Also what is pressed: it is there with and without colours.
        id: 'districts-land',
        type: 'fill',
        source: 'choropleth',
        ...underWater,
        paint: { 'fill-color': '#FFFFFF', 'fill-opacity': isPlain ? 1 : 0 },
      },
      {
        id: 'choropleth-fill',
        type: 'fill',
        source: 'choropleth',
        ...underWater,
        layout: shown(drawn.showChoropleth),
        paint: {
          'fill-color': linear(RAMP.flatMap((colour, at) => [(most * at) / 4, colour])),
          'fill-opacity': isPlain ? 0.8 : 0.55,
        },
      },
      {
        id: 'choropleth-selected-fill',
        type: 'fill',
        source: 'choropleth',
        ...underWater,
        filter: isSelected,
        paint: { 'fill-color': '#F97316', 'fill-opacity': isPlain ? 0.25 : 0.55 },
      },
      {
        id: 'country-outline',
        type: 'line',
        source: 'choropleth',
        layout: shown(isPlain || drawn.showBoundary),
        paint: { 'line-color': look.border, 'line-width': look.borderWidth, 'line-opacity': 0.9 },
      },
      {
        id: 'choropleth-outline',
        type: 'line',
        source: 'choropleth',
        layout: shown(drawn.showChoropleth && !isPlain),
        paint: { 'line-color': '#FFFFFF', 'line-opacity': 0.85, 'line-width': 1 },
      },
      {
        id: 'choropleth-selected-outline',
        type: 'line',
        source: 'choropleth',
        filter: isSelected,
        paint: { 'line-color': isPlain ? '#C2410C' : '#FBBF24', 'line-width': 2.5 },
      },
      {
        id: 'heatmap-layer',
        type: 'heatmap',
        source: 'heatmap-src',
        // Empty it would cost as much as full.
        layout: shown(drawn.showHeatmap),
        paint: {
          'heatmap-weight': ['coalesce', ['to-number', ['get', 'count'], 1], 1],
          'heatmap-intensity': linear([7, 1, 12, 3], ['zoom']),
          'heatmap-radius': linear([7, 18, 12, 30], ['zoom']),
          'heatmap-opacity': 0.78,
          'heatmap-color': linear(
            [
              0,
              'rgba(0,0,0,0)',
              0.2,
              '#4FC3F7',
              0.4,
              '#29B6F6',
              0.6,
              '#FDD835',
              0.8,
              '#EF9A9A',
              1,
              '#E53935',
            ],
            ['heatmap-density'],
          ),
        },
      },
      {
        id: 'clusters',
        type: 'circle',
        source: 'disease-clusters',
        filter: ['has', 'point_count'],
        paint: {
          'circle-color': CASES,
          'circle-opacity': 0.85,
          'circle-radius': ['step', ['get', 'point_count'], 16, 10, 22, 50, 30],
        },
      },
      {
        id: 'cluster-count',
        type: 'symbol',
        source: 'disease-clusters',
        filter: ['has', 'point_count'],
        layout: {
          'text-field': ['get', 'point_count_abbreviated'],
          'text-size': 12,
          'text-font': look.letters,
          'text-allow-overlap': true,
        },
        paint: { 'text-color': '#FFFFFF' },
      },
      {
        id: 'unclustered-point',
        type: 'circle',
        source: 'disease-clusters',
        filter: ['!', ['has', 'point_count']],
        paint: {
          'circle-color': CASES,
          'circle-radius': 8,
          'circle-stroke-width': 2,
          'circle-stroke-color': '#FFFFFF',
        },
      },
    ],
  };
}

/**
 * In the order in which they are asked, points before the land under them. MapView returns at most
 * one feature for each.
 */
const PRESSABLE = ['unclustered-point', 'clusters', 'districts-land'];

/** The country with facilities, patients or cases on it. Loaded with the screen that shows it. */
export function SurveillanceMap(props: SurveillanceMapProps) {
  const { markers = NONE, mode = 'facilities', height = '100%', mapStyle = PLAIN } = props;
  const { showBoundary = false, showChoropleth = false, choroplethData = NONE, showHeatmap = false } = props;
  const { choroplethMetric = 'Facilities', selectedDistrict, placementActive = false } = props;
  const { onDistrictClick, onMarkerClick, onMapPlacementClick, onBaseFailed } = props;
  const { countryCode, isDistrictScoped, geoCodes, ownRegion } = useGeoScope();
  const { geoJson, loading } = useCountryBoundaries(countryCode);
  const [hover, setHover] = useState<MapHover>();
  const [popup, setPopup] = useState<MapPopup>();

  // Boundaries may come as a collection or as a single feature, which is wrapped; before they are
  // there the collection is empty.
  const areas = useMemo(
    () => (geoJson?.type === 'FeatureCollection' ? geoJson : collection(geoJson ? [geoJson] : [])),
    [geoJson],
  );
  // Begins at the user's own part: the districts among geoCodes for somebody bound to districts,
  // otherwise the areas whose region or island is ownRegion. If none match, the box goes around
  // the whole country.
  const box = useMemo(() => {
    // Whoever sees one part of the country alone would look for it among twenty others.
    const own = areas.features.filter(({ properties }) =>
      isDistrictScoped
        ? geoCodes.includes(asText(properties?.code))
        : // Samoa's regions are its islands.
          ownRegion && [properties?.region, properties?.island].includes(ownRegion),
    );
    return boxOf(...(own.length > 0 ? own : areas.features));
  }, [areas, isDistrictScoped, geoCodes, ownRegion]);
  // The first code of more than two characters is taken; shorter ones are passed over. It is empty
  // for users who are not bound to districts.
  const ownDistrict = (isDistrictScoped && geoCodes.find(code => code.length > 2)) || '';
  const points = useMemo(() => placed(markers), [markers]);
  // MapView draws again whenever this object is a new one, so it may change only with what is on
  // the map. Hover and popup are kept out of it for that reason: moving the pointer must not
  // redraw the layers.
  const overlay = useMemo(
    () =>
      overlayOf({
        base: mapStyle,
        country: countryCode,
        areas,
        points,
        mode,
        showBoundary,
        showChoropleth,
        showHeatmap,
        choroplethMetric,
        data: choroplethData,
        selected: selectedDistrict || ownDistrict,
      }),
    [
      mapStyle,
      countryCode,
      areas,
      points,
      mode,
      showBoundary,
      showChoropleth,
      showHeatmap,
      choroplethMetric,
      choroplethData,
      selectedDistrict,
      ownDistrict,
    ],
  );
  // Facilities and patients become pins; cases are already in the clustered source and would
  // otherwise be shown twice. A parent that passes a new onMarkerClick on each render has all pins
  // built anew each time.
  const pins = useMemo(
    () =>
      mode === 'diseases'
        ? NONE
        : points.map((marker, at): MapPin => {
            const type = asText(marker.type).toLowerCase();
            // Asks for own keys only: a type such as "constructor" would otherwise be found on
            // every object.
            const isKnown = Object.hasOwn(FACILITY_MARKER_STYLES, type);
            // An unknown type borrows the hospital's picture but gets a grey colour of its own
            // below.
            const style =
              FACILITY_MARKER_STYLES[isKnown ? (type as keyof typeof FACILITY_MARKER_STYLES) : 'hospital'];
            // Only a known facility in facilities mode gets the pin shape; patients and unknown
            // types are square, and their popup sits closer.
            const isPin = isKnown && mode === 'facilities';
            // The position in the list is the last resort for a key, as a marker may have neither
            // id nor _id.
            return {
              key: asText(firstOf(marker.id, marker._id)) || String(at),
              lng: marker.lng,
              lat: marker.lat,
              name: asText(firstOf(marker.name, marker.disease)) || '—',
              color: isKnown ? style.color : '#64748B',
              icon: style.icon,
              square: !isPin,
              offline: asText(marker.status).toLowerCase() === 'offline',
              onPress: () => {
                // The popup has to clear the tall pin, hence 44 pixels instead of 10.
                setPopup(popupOf(marker, isPin ? 44 : 10));
                onMarkerClick?.(marker);
              },
            };
          }),
    [points, mode, onMarkerClick],
  );

  // Never answers true, so MapView goes on to open a cluster that was hit. That is also why a
  // cluster chooses no district here, although the land under it is among the hits.
  const press = (hits: readonly MapGeoJSONFeature[]): undefined => {
    const point = hits.find(({ layer }) => layer.id === 'unclustered-point');
    const district = hits.find(({ layer }) => layer.id === 'districts-land');
    // Any press closes the former popup, also one beside everything. If a point was hit, the later
    // call wins, as both belong to the same update.
    setPopup(undefined);
    if (point?.geometry.type === 'Point') {
      const [lng = 0, lat = 0] = point.geometry.coordinates;
      // The properties hold no place, so it is taken from the geometry, where overlayOf had put
      // it.
      setPopup(popupOf({ ...point.properties, lng, lat }, 10));
      onMarkerClick?.(point.properties);
    } else if (district && !hits.some(({ properties }) => properties.cluster))
      onDistrictClick?.(asText(district.properties.code), district.properties);
  };
  // These names are the boundary's properties together with the value and metric that overlayOf
  // added; without a hover all are undefined and the box is not shown.
  const { name, island, metric, value } = hover?.feature.properties ?? {};

  // It begins where the country is: to fly there first costs a second on a computer without a graphics card.
  if (loading) return <div style={{ height }} />;
  // Hovering is asked for only while the colours are on, since a hidden layer yields no features.
  // In the simple drawing offline pins turn red, because a point there is told apart by its
  // colour.
  return (
    <div className="surveillance-map" style={{ position: 'relative', height }}>
      <MapView
        label="Map of the country"
        base={mapStyle}
        onBaseFailed={onBaseFailed}
        overlay={overlay}
        pins={pins}
        box={box}
        pressable={PRESSABLE}
        onPress={press}
        hoverable={showChoropleth ? 'choropleth-fill' : undefined}
        onHover={setHover}
        popup={popup}
        onPlace={placementActive ? onMapPlacementClick : undefined}
        signed
        instead={
          <AreaDrawing
            label="Map of the country"
            areas={areas}
            selected={selectedDistrict ?? undefined}
            onArea={code => onDistrictClick?.(code, {})}
            points={pins.map(pin => ({ ...pin, color: pin.offline ? '#DC2626' : pin.color }))}
          />
        }
      />
      {hover && (
        <div className="map-hover" style={{ left: hover.x + 10, top: hover.y + 10 }}>
          <strong>{name}</strong>
          {island && <div>{inWords(island)}</div>}
          <div>
            {metric}: {Number(value).toLocaleString('en')}
          </div>
        </div>
      )}
    </div>
  );
}
