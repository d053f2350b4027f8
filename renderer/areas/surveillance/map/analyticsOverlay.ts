/*
 * Turns districts, facilities, villages and points into GeoJSON sources and the MapLibre layers
 * that draw them. drawAreas comes first: it joins each district to its figure by code and settles
 * state, text and colour as plain properties. Its result goes into analyticsOverlay as `drawn`,
 * beside the sources built there from the places and villages. The layers read these properties
 * through expressions, so a property renamed in a source must be renamed in its layers too. An
 * open district switches the district colours off and the figures of single points on.
 */
import type { Feature, FeatureCollection, Position } from 'geojson';
import { asText } from '#core/kit/answers';
import { boxOf } from '../services/geo/shapes';
import { type BaseStyle, PLAIN } from './baseStyles';
import { type AreaFigure, colourOf, radiusOf } from './choroplethRules';
import { lookOf, neighbours } from './looks';
import type { MapLayer } from './mapVocabulary';
import { POINT_COLORS } from './mapVocabulary';
import { collection, type Overlay, pointFeature, underWater } from './overlay';
import type { MapPoint } from './pointRules';

/** A facility of the open district: null where it reported nothing in the period. */
export interface QuietPlace {
  key: string;
  name: string;
  lng: number;
  lat: number;
  /**
   * Zero is drawn as "0" in a white circle, null as "?" in a grey one, so the two must not be
   * merged on the way here.
   */
  count: 0 | null;
}

export interface VillagePoint {
  code: string;
  name: string;
  districtCode: string;
  lng: number;
  lat: number;
  /**
   * Missing counts as 0: the village keeps its plain circle and gets no coloured one with a
   * figure.
   */
  value?: number;
}

interface AreaDrawing {
  base: BaseStyle;
  districts: FeatureCollection;
  /** Undefined while the districts have no colours. */
  figures?: readonly AreaFigure[];
  /**
   * Copied into the properties of each area; drawAreas decides nothing by it.
   */
  metric?: string;
  /** The code of the open district. */
  open: string;
}

/** The districts with their colours, and the places of their names. */
export interface DrawnAreas {
  areas: FeatureCollection;
  names: FeatureCollection;
  selected: FeatureCollection;
}

/**
 * `drawn` has to be made from the same districts, base and open district as are given here, or
 * colours, names and highlight would disagree with the borders.
 */
export interface AnalyticsDrawing {
  base: BaseStyle;
  country: string | null;
  layer: MapLayer;
  districts: FeatureCollection;
  /** Made apart, with `drawAreas`: they are large, and change less often than what lies on them. */
  drawn: DrawnAreas;
  open: string;
  /**
   * Left out on the Facilities layer. In an open district the circle grows with the root of the
   * count: 100 gives a radius of 22.5, and 2500 or more gives 68.5. Otherwise the radius is 7.
   */
  points: readonly MapPoint[];
  quiet: readonly QuietPlace[];
  /**
   * Matched against the key of a quiet place and the facilityId of a point, so both must use the
   * same identifiers.
   */
  openPlace: string;
  villages: readonly VillagePoint[];
  openVillage: string;
}

/** Where an area's name stands: where it is widest, and not on each of its islands. */
function labelPlace(area: Feature): { lng: number; lat: number } {
  // With no box all four sides fall to 0, and an area without a label of its own would have its
  // name at 0, 0.
  const [west = 0, south = 0, east = 0, north = 0] = boxOf(area) ?? [];
  // The area's own `label`, in the order longitude, latitude, goes before the middle of its box. A
  // box from 10 to 14 east gives 12.
  const [lng = (west + east) / 2, lat = (south + north) / 2] =
    (area.properties?.label as Position | undefined) ?? [];
  return { lng, lat };
}

/**
 * MapLibre puts `point_count` on the clusters it makes and not on single points. The cluster's
 * circle steps by that number, not by the cases: radius 15 below 5 points, 20 from 5, 28 from 15
 * and 36 from 40.
 */
const isGroup = ['has', 'point_count'] as never;
/**
 * Without this filter the layers for single points would also draw the clusters, which have no
 * name, radius or text of their own.
 */
const isSingle = ['!', isGroup] as never;
/**
 * The cast to `never` lets one expression stand where the style types want a colour, a number or a
 * text.
 */
const get = (name: string) => ['get', name] as never;
/**
 * `case` wants a real boolean, so the sources that use this set `open` to true or false on every
 * feature.
 */
const isOpen = (yes: unknown, no: unknown) => ['case', ['get', 'open'], yes, no] as never;

/** A circle that holds its figure, larger for more. */
const circleOf = (count: number) => 11 + Math.sqrt(Math.min(count, 2500)) * 1.15;

export function drawAreas({ base, districts, figures, metric, open }: AreaDrawing): DrawnAreas {
  const look = lookOf(base);
  // Without figures the map is empty, every lookup fails and all areas become unknown. Of two
  // figures with one code the later stands.
  const byCode = new Map(figures?.map(figure => [figure.code, figure]));
  // The top of the colour scale: figures of 3 and 12 give 12. The floor of 1 keeps it above zero
  // when there are no figures or all are 0. A figure whose code matches no district still counts
  // towards it.
  const most = Math.max(1, ...(figures ?? []).map(({ value }) => value));
  const areas = districts.features.map(area => {
    const figure = byCode.get(asText(area.properties?.code));
    // With a district open, the others become unknown too, which empties their text and leaves the
    // bare names.
    const state = open || !figure ? 'unknown' : figure.state;
    // Silent and unknown areas also get 0 here, so layers must ask for `state` before they trust
    // the value or its fill.
    const value = figure?.value ?? 0;
    const text = { told: value.toLocaleString('en'), silent: 'no report', unknown: '' }[state];
    const fill = colourOf(value, most, look.zero);
    // `small` stands before the spread so that an area's own value wins. The computed properties
    // stand after it and replace any of the same name.
    return {
      ...area,
      properties: { small: false, ...area.properties, metric, value, state, text, fill },
    };
  });
  const codeOf = ({ properties }: Feature) => asText(properties?.code);
  // The names are taken from the computed areas because the ma-small marks read `state` and `fill`
  // from them. The open district loses its name there and goes into `selected`, which stays empty
  // while none is open.
  return {
    areas: collection(figures && !open ? areas : []),
    names: collection(
      areas
        .filter(area => codeOf(area) !== open)
        .map(area => pointFeature(labelPlace(area), area.properties)),
    ),
    selected: collection(districts.features.filter(area => open && codeOf(area) === open)),
  };
}

/** All that the map analytics put on the map: districts with their figures, or one district with its places. */
export function analyticsOverlay(drawing: AnalyticsDrawing): Overlay {
  const { base, country, layer, districts, drawn, open, points, villages } = drawing;
  const look = lookOf(base);
  const isPlain = base === PLAIN;
  // Villages have a scale of their own, apart from the districts'. If the highest has 40, its
  // circle gets radius 22 and a village of 10 gets 9.
  const villageMost = Math.max(1, ...villages.map(({ value = 0 }) => value));
  const counted = villages.filter(({ value = 0 }) => value > 0);
  // Facilities also lands on the second colour, without effect: the source of the points is empty
  // on that layer.
  const color = layer === 'Patients' ? POINT_COLORS.Patients : POINT_COLORS.Diseases;
  // Spread first into sources and layers, so an entry of the same name below replaces a source,
  // and the districts come later in the drawing order.
  const ground = neighbours(base, country);
  const source = (features: readonly Feature[]) => ({
    type: 'geojson' as const,
    data: collection(features),
  });
  // Spread first in a layout, so that a later 'text-size' replaces the 12. ma-pts-names sets 11
  // and divides its offset by the same 11: change both together.
  const letters = { 'text-font': look.letters, 'text-size': 12 };
  const named = {
    'text-color': look.text,
    'text-halo-color': look.halo,
    'text-halo-width': 1.5,
  };
  // Later layers lie over earlier ones, so the order of the list is part of the result.
  // `generateId` gives the districts the ids that the hover state in districts-line depends on.
  // Points are grouped up to zoom 13, and `sum` adds up their `count`: 5 and 12 in one group read
  // 17. A point without a facilityId is never marked open, even when no place is open. PRESSABLE
  // repeats some of the layer ids and has to follow when one is renamed.
  return {
    sources: {
      ...ground.sources,
      districts: { type: 'geojson', data: districts, generateId: true },
      'selected-area': { type: 'geojson', data: drawn.selected },
      'ma-choropleth': { type: 'geojson', data: drawn.areas },
      'ma-names': { type: 'geojson', data: drawn.names },
      villages: source(
        villages.map(({ lng, lat, ...village }) =>
          pointFeature({ lng, lat }, { ...village, selected: village.code === drawing.openVillage }),
        ),
      ),
      'ma-choropleth-v': source(
        counted.map(({ value = 0, ...village }) =>
          pointFeature(village, {
            ...village,
            value,
            fill: colourOf(value, villageMost, look.zero),
            radius: radiusOf(value, villageMost),
          }),
        ),
      ),
      'ma-quiet': source(
        drawing.quiet.map(place =>
          pointFeature(place, {
            key: place.key,
            name: place.name,
            text: place.count === null ? '?' : '0',
            open: place.key === drawing.openPlace,
          }),
        ),
      ),
      'ma-pts': {
        ...source(
          layer === 'Facilities'
            ? []
            : points.map(({ lng, lat, name = '', count = 0, facilityId = '' }) =>
                pointFeature(
                  { lng, lat },
                  {
                    name,
                    count: count || 1,
                    told: count,
                    kind: layer === 'Patients' ? 'patient' : 'disease',
                    key: facilityId,
                    text: count.toLocaleString('en'),
                    radius: open ? circleOf(count) : 7,
                    open: facilityId !== '' && facilityId === drawing.openPlace,
                  },
                ),
              ),
        ),
        cluster: true,
        clusterRadius: 46,
        clusterMaxZoom: 13,
        clusterProperties: { sum: ['+', ['get', 'count']] },
      },
    },
    layers: [
      ...ground.layers,
      { id: 'districts-fill', type: 'fill', source: 'districts', ...underWater, paint: look.land },
      {
        id: 'selected-area-fill',
        type: 'fill',
        source: 'selected-area',
        ...underWater,
        paint: look.selectedFill,
      },
      {
        id: 'ma-choropleth-fill',
        type: 'fill',
        source: 'ma-choropleth',
        ...underWater,
        filter: ['==', ['get', 'state'], 'told'],
        paint: { 'fill-color': get('fill'), 'fill-opacity': 0.8 },
      },
      {
        id: 'ma-choropleth-silent',
        type: 'fill',
        source: 'ma-choropleth',
        ...underWater,
        filter: ['==', ['get', 'state'], 'silent'],
        paint: { 'fill-pattern': 'hatch' },
      },
      { id: 'ma-choropleth-outline', type: 'line', source: 'ma-choropleth', paint: look.outline },
      {
        id: 'districts-line',
        type: 'line',
        source: 'districts',
        paint: {
          'line-color': [
            'case',
            ['boolean', ['feature-state', 'hover'], false],
            look.hovered.color,
            look.border,
          ],
          'line-width': [
            'case',
            ['boolean', ['feature-state', 'hover'], false],
            look.hovered.width,
            look.borderWidth,
          ],
        },
      },
      { id: 'selected-area-line', type: 'line', source: 'selected-area', paint: look.selectedLine },
      {
        // The capital is a dot on the country's map: this mark can be seen and pressed.
        id: 'ma-small',
        type: 'circle',
        source: 'ma-names',
        filter: ['all', ['get', 'small'], ['==', ['get', 'state'], 'told']],
        paint: {
          'circle-radius': 8,
          'circle-color': get('fill'),
          'circle-stroke-color': '#0F172A',
          'circle-stroke-width': 1.2,
        },
      },
      {
        id: 'ma-names',
        type: 'symbol',
        source: 'ma-names',
        layout: {
          'text-field': [
            'format',
            ['get', 'name'],
            {},
            ['case', ['==', ['get', 'text'], ''], '', ['concat', '\n', ['get', 'text']]],
            { 'font-scale': ['case', ['==', ['get', 'state'], 'told'], 1.25, 1] },
          ] as never,
          'text-font': look.letters,
          'text-size': 11.5,
          'text-max-width': 8,
          'text-offset': ['case', ['get', 'small'], ['literal', [0, 2.1]], ['literal', [0, 0]]],
          'symbol-sort-key': ['-', 0, ['get', 'value']],
        },
        paint: { ...named, 'text-color': open ? look.quietText : look.text },
      },
      {
        id: 'villages-circle',
        type: 'circle',
        source: 'villages',
        // From further away they would hide the facilities; the field beside the map has them all.
        minzoom: 8.6,
        paint: {
          'circle-radius': ['case', ['get', 'selected'], 9, 6],
          'circle-color': ['case', ['get', 'selected'], '#FBBF24', '#60a5fa'],
          'circle-stroke-width': 1.5,
          'circle-stroke-color': 'rgba(255,255,255,0.8)',
          'circle-opacity': 0.85,
        },
      },
      {
        id: 'villages-label',
        type: 'symbol',
        source: 'villages',
        minzoom: 8.6,
        layout: {
          'text-field': get('name'),
          'text-font': look.letters,
          'text-size': 10,
          'text-offset': [0, 1.2],
          'text-anchor': 'top',
        },
        paint: isPlain
          ? named
          : { 'text-color': '#e2e8f0', 'text-halo-color': 'rgba(0,0,0,0.7)', 'text-halo-width': 1 },
      },
      {
        id: 'ma-choropleth-v-circle',
        type: 'circle',
        source: 'ma-choropleth-v',
        paint: {
          'circle-radius': get('radius'),
          'circle-color': get('fill'),
          'circle-stroke-width': 1.5,
          'circle-stroke-color': 'rgba(255,255,255,0.85)',
          'circle-opacity': 0.9,
        },
      },
      {
        id: 'ma-choropleth-v-label',
        type: 'symbol',
        source: 'ma-choropleth-v',
        layout: {
          'text-field': ['to-string', ['get', 'value']],
          'text-font': look.letters,
          'text-size': 9,
          'text-allow-overlap': true,
        },
        paint: { 'text-color': '#fff', 'text-halo-color': 'rgba(0,0,0,0.5)', 'text-halo-width': 1 },
      },
      {
        id: 'ma-place-names',
        type: 'symbol',
        source: 'ma-quiet',
        layout: {
          ...letters,
          'text-field': get('name'),
          'text-size': 11,
          'text-max-width': 14,
          'text-variable-anchor': ['left', 'right', 'top', 'bottom'],
          'text-radial-offset': 1.5,
          'text-justify': 'auto',
        },
        paint: named,
      },
      {
        id: 'ma-quiet',
        type: 'circle',
        source: 'ma-quiet',
        paint: {
          'circle-radius': 11,
          'circle-color': ['case', ['==', ['get', 'text'], '?'], '#CBD5E1', '#FFFFFF'],
          'circle-stroke-color': isOpen('#0F172A', '#475569'),
          'circle-stroke-width': isOpen(3.5, 2),
        },
      },
      {
        id: 'ma-quiet-figure',
        type: 'symbol',
        source: 'ma-quiet',
        layout: { ...letters, 'text-field': get('text'), 'text-allow-overlap': true },
        paint: { 'text-color': '#0F172A' },
      },
      {
        id: 'ma-pts-names',
        type: 'symbol',
        source: 'ma-pts',
        filter: isSingle,
        layout: {
          ...letters,
          visibility: open ? 'visible' : 'none',
          'text-field': get('name'),
          'text-size': 11,
          'text-max-width': 14,
          'text-variable-anchor': ['top', 'left', 'right', 'bottom'],
          // In letters of the name that stands beside the circle.
          'text-radial-offset': ['/', ['+', ['get', 'radius'], 4], 11],
          'text-justify': 'auto',
        },
        paint: named,
      },
      {
        id: 'ma-pts-clusters',
        type: 'circle',
        source: 'ma-pts',
        filter: isGroup,
        paint: {
          'circle-color': color,
          'circle-opacity': 0.85,
          'circle-radius': ['step', ['get', 'point_count'], 15, 5, 20, 15, 28, 40, 36],
          'circle-stroke-width': 2,
          'circle-stroke-color': 'rgba(255,255,255,0.9)',
        },
      },
      {
        id: 'ma-pts-count',
        type: 'symbol',
        source: 'ma-pts',
        filter: isGroup,
        layout: {
          ...letters,
          'text-field': ['to-string', ['coalesce', ['get', 'sum'], ['get', 'point_count']]],
          'text-allow-overlap': true,
        },
        // A small group may stand for thousands: the figure is then wider than its circle.
        paint: { 'text-color': '#ffffff', 'text-halo-color': color, 'text-halo-width': 2 },
      },
      {
        id: 'ma-pts-unclustered',
        type: 'circle',
        source: 'ma-pts',
        filter: isSingle,
        paint: {
          'circle-color': color,
          'circle-radius': get('radius'),
          'circle-stroke-width': isOpen(3.5, 2.5),
          'circle-stroke-color': isOpen('#0F172A', '#ffffff'),
        },
      },
      {
        id: 'ma-pts-figure',
        type: 'symbol',
        source: 'ma-pts',
        filter: isSingle,
        layout: {
          ...letters,
          visibility: open ? 'visible' : 'none',
          'text-field': get('text'),
          'text-allow-overlap': true,
        },
        paint: { 'text-color': '#ffffff' },
      },
    ],
  };
}

/** What can be pressed, the uppermost first. */
export const PRESSABLE = [
  'ma-pts-clusters',
  'ma-pts-unclustered',
  'ma-quiet',
  'villages-circle',
  'ma-small',
  'districts-fill',
];
