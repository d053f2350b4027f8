/*
 * Joins the map, the lists beside it and the panels below into one page with a single set of
 * choices. Layer, metric, period, district and village are state here; they form a question that
 * the loading hooks answer, and the answers are worked into figures, an overlay, pins and a
 * legend. Presses on the map and clicks in the lists come back to the same setters, which keeps
 * both sides in step. Two views follow from it: the country by district, and one district by
 * facility or village.
 */
import { ActionIcon, Button, SegmentedControl, Select } from '@mantine/core';
import { IconAlertTriangle, IconArrowLeft, IconWorld } from '@tabler/icons-react';
import type { MapGeoJSONFeature } from 'maplibre-gl';
import { useMemo, useState } from 'react';
import { counted as countedText } from '#core/display/counts';
import { asText } from '#core/kit/answers';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Awaited, screen } from '#ui/shell/screen';
import { SetCoordinatesModal } from '../facilities/SetCoordinatesModal';
import { type Box, boxOf } from '../services/geo/shapes';
import { maySurveillance } from '../services/surveillanceRights';
import { useCountryBoundaries } from '../shared/useCountryBoundaries';
import { useGeoScope } from '../shared/useGeoScope';
import { AreaDrawing } from './AreaDrawing';
import { analyticsOverlay, drawAreas, PRESSABLE, type QuietPlace } from './analyticsOverlay';
import { type BaseStyle, baseStyles, PLAIN } from './baseStyles';
import {
  type AreaState,
  areaFigures,
  byFigure,
  colourOf,
  DISTRICT_METRIC_SOURCES,
  highest,
} from './choroplethRules';
import { LayerPanels, LayerSummary } from './LayerPanels';
import { lookOf } from './looks';
import { AreaList, AreaSummaryCard, MapLegend, NotLoaded, PlaceList } from './MapPanels';
import type { MapHover, MapPopup } from './MapView';
import { MapPeriodPicker } from './MapWidgets';
import { areaStaffTotals, periodToRange, rangeText } from './mapRules';
import {
  FACILITY_MARKER_STYLES,
  type FacilityType,
  facilityTypeOf,
  MAP_ANALYTICS_LAYERS,
  MAP_FACILITY_TYPES,
  MAP_LAYER_METRICS,
  type MapLayer,
  type MapMetric,
} from './mapVocabulary';
import { collection } from './overlay';
import type { MapPin } from './pins';
import { type MapPoint, sumOfCounts } from './pointRules';
import { type DistrictPlace, useDistrictPlaces } from './useDistrictPlaces';
import { useMapData } from './useMapData';
import { WorldLocator } from './WorldLocator';
import './map-analytics.css';

// The figures beside the map need not wait for it.
const loadMap = () => import('./MapView');
/**
 * An import of the same module is shared, so the early call below and this one do not fetch the
 * code twice.
 */
const MapView = screen(async () => (await loadMap()).MapView);
// Its code comes while the boundaries are still awaited.
loadMap().catch(() => {});

/**
 * Stands among the metrics in the control but is none itself, so it must not reach `metric`.
 */
const NO_COLOURS = 'No colours';
const ALL_TYPES = 'All types';
/**
 * One shared empty list. A new `[]` on each render would look like a change to the memos below and
 * make them run again.
 */
const NONE: never[] = [];

/**
 * `hasOwn` lets only listed types through, so a type named like an inherited property, such as
 * "toString", does not pass. Unknown and missing types look like a hospital.
 */
const markerStyle = (type = '') =>
  FACILITY_MARKER_STYLES[Object.hasOwn(FACILITY_MARKER_STYLES, type) ? (type as FacilityType) : 'hospital'];

interface MapAnalyticsPageProps {
  onBack: () => void;
  /** The section that opened it decides what it shows first. */
  origin?: 'overview' | 'facilities';
}

/** The country on a map: where facilities, patients or cases are, down to a district and its facilities. */
export function MapAnalyticsPage({ onBack, origin = 'overview' }: MapAnalyticsPageProps) {
  const { countryCode, isDistrictScoped, isNationalScope, ownRegion, ...scope } = useGeoScope();
  const boundaries = useCountryBoundaries(countryCode);
  const [layer, setLayer] = useState<MapLayer>(origin === 'facilities' ? 'Facilities' : 'Diseases');
  // Metrics belong to a layer, so the first one is taken from the layer just chosen. `chooseLayer`
  // keeps the two together later on.
  const [metric, setMetric] = useState<MapMetric>(MAP_LAYER_METRICS[layer][0]);
  const [coloured, setColoured] = useState(true);
  const [tab, setTab] = useState(ALL_TYPES);
  const [period, setPeriod] = useState('last_7_days');
  const [base, setBase] = useState<BaseStyle>(PLAIN);
  const [baseFailed, setBaseFailed] = useState<BaseStyle>();
  // Whoever is bound to a district starts inside it; for others the empty text means the whole
  // country.
  const [district, setDistrict] = useState(isDistrictScoped ? (scope.selectedDistrict ?? '') : '');
  const [village, setVillage] = useState('');
  const [openPlace, setOpenPlace] = useState('');
  const [hover, setHover] = useState<MapHover>();
  const [popup, setPopup] = useState<MapPopup>();
  // Where the map is told to go. Where it has come to is kept apart in `seen`, so that moving it
  // by hand is not sent back to it as an order.
  const [centre, setCentre] = useState<{ lng: number; lat: number }>();
  const [seen, setSeen] = useState<{ lng: number; lat: number }>();
  const [world, setWorld] = useState(false);
  const [placing, setPlacing] = useState<DistrictPlace>();

  const { geoJson } = boundaries;
  // Boundaries may come as a collection or as a single shape, which is wrapped; before they arrive
  // the collection is empty. From here on there is always a list of features to work with.
  const districts = useMemo(
    () => (geoJson?.type === 'FeatureCollection' ? geoJson : collection(geoJson ? [geoJson] : [])),
    [geoJson],
  );
  // The days of the chosen period, which move on at midnight.
  const { from, to } = periodToRange(period);
  // A new object on each render: effects and memos should list the single values, as those below
  // do, and not the question itself.
  const question = {
    country: countryCode,
    layer,
    tab,
    metric,
    from,
    to,
    district,
    village,
    districts,
  };
  const { points, reports, byType, villages, counts, counted } = useMapData(question);
  // The places of the open district take in the loaded points, so this has to follow the line
  // above.
  const { facilities, reports: lastReports, places } = useDistrictPlaces(question, points);

  // Undefined in the country view, and also where the boundaries do not know the code; the name
  // then falls back to the code itself.
  const open = districts.features.find(({ properties }) => district && properties?.code === district);
  const openName = asText(open?.properties?.name) || district;
  const openVillage = villages.data?.find(({ code }) => code === village);
  // Figures by district exist in the country view alone. Inside a district this is undefined,
  // which takes the shading, the count of reports and the figure under the pointer away together.
  const figures = useMemo(
    () => (district ? undefined : byFigure(areaFigures(districts, counts, reports.data))),
    [district, districts, counts, reports.data],
  );
  /** A district that somebody may not see would open with zeros. */
  const maySee = (code: string) => isNationalScope || !reports.data || reports.data.has(code);
  // Villages are coloured when a district is open, colours are on and the metric has a source at
  // that level. If one of them fails, the district shows its points instead.
  const isByVillage = coloured && district !== '' && Boolean(DISTRICT_METRIC_SOURCES[metric]);
  const isFacilities = layer === 'Facilities';
  const shownPoints = points.data?.points ?? NONE;
  // Facilities that can be drawn but have nothing to count. Both 0 and null are taken, while an
  // undefined count is not known yet and is left out. The facility layer has pins for them and
  // needs none of this.
  const quiet = useMemo(
    () =>
      (places ?? NONE).flatMap(({ key, name, lng, lat, count }): QuietPlace[] =>
        !isFacilities && lng !== undefined && lat !== undefined && (count === 0 || count === null)
          ? [{ key, name, lng, lat, count }]
          : [],
      ),
    [places, isFacilities],
  );
  /** Cases of a facility stand under its name. */
  const named = useMemo(() => {
    // Before the places are loaded the map is empty and each point keeps the name it came with;
    // the same happens to a point without a known facility.
    const names = new Map(places?.map(({ key, name }) => [key, name]));
    return shownPoints.map(
      (point): MapPoint => ({ ...point, name: names.get(point.facilityId ?? '') ?? point.name }),
    );
  }, [shownPoints, places]);
  // On a coloured country the same cases would stand there twice.
  const hasPoints = district === '' ? !coloured : !isByVillage;
  // Kept apart from the overlay so that opening a place or choosing a village does not work out
  // the areas again. Without colours the figures are held back.
  const drawn = useMemo(
    () => drawAreas({ base, districts, figures: coloured ? figures : undefined, metric, open: district }),
    [base, districts, coloured, figures, metric, district],
  );
  // Puts together what the map draws. Facility points, quiet places and village values take turns:
  // when villages are coloured, both kinds of points go and each village gets its value by code
  // from `counts`.
  const overlay = useMemo(
    () =>
      analyticsOverlay({
        base,
        country: countryCode,
        layer,
        districts,
        drawn,
        open: district,
        points: hasPoints ? named : NONE,
        quiet: isByVillage ? NONE : quiet,
        openPlace,
        villages: (villages.data ?? NONE).map(each => ({
          ...each,
          value: isByVillage ? counts?.get(each.code) : undefined,
        })),
        openVillage: village,
      }),
    [
      base,
      countryCode,
      layer,
      districts,
      drawn,
      isByVillage,
      district,
      hasPoints,
      named,
      quiet,
      openPlace,
      villages.data,
      counts,
      village,
    ],
  );
  // Facilities are drawn as pins beside the overlay, and just where points are shown at all.
  const pins = useMemo(
    () =>
      isFacilities && hasPoints
        ? shownPoints.map((point, at): MapPin => {
            // Without an id the position in the list serves as the key, so it holds only as long
            // as the list keeps its order.
            const { lng, lat, id = String(at), name = 'Facility', type, status } = point;
            return {
              key: id,
              lng,
              lat,
              name,
              ...markerStyle(type),
              offline: status?.toLowerCase() === 'offline',
              // A pin opens its place and its popup directly, without passing through `press`. The
              // offset is the one `showPlace` uses for pins, so the popup sits alike from both
              // sides.
              onPress: () => {
                setOpenPlace(id);
                setPopup({ lng, lat, lines: [name], offset: 44 });
              },
            };
          })
        : NONE,
    [isFacilities, hasPoints, shownPoints],
  );
  // What the map is fitted to: the open district first, then the districts of the own region, then
  // the whole country. With no own region the filter finds nothing and the last case applies.
  const box = useMemo((): Box | undefined => {
    const own = districts.features.filter(({ properties }) => ownRegion && properties?.region === ownRegion);
    return boxOf(...(open ? [open] : own.length > 0 ? own : districts.features));
  }, [open, districts, ownRegion]);

  // An empty code leads back to the country. Village, place, popup and hover belong to the
  // district that is left and are cleared with it; layer and period stay.
  const openDistrict = (code: string) => {
    setDistrict(code);
    setVillage('');
    setOpenPlace('');
    setPopup(undefined);
    setHover(undefined);
  };
  // One press can hit several layers at once. A point is handled first but does not end the
  // function: in the country view the district beneath it is then opened, which clears the popup
  // again. Inside the open district the code is the same, so the popup stays.
  const press = (hits: readonly MapGeoJSONFeature[]) => {
    // The order of the hits decides, not the order of the ids given.
    const hit = (...ids: string[]) => hits.find(({ layer: each }) => ids.includes(each.id));
    const point = hit('ma-pts-unclustered', 'ma-quiet');
    setPopup(undefined);
    if (point?.geometry.type === 'Point') {
      const [lng = 0, lat = 0] = point.geometry.coordinates;
      const { key, name, told: count, kind } = point.properties;
      const word = kind === 'disease' ? 'Cases' : 'Patients';
      // A point without a key leaves the open place as it was, while its popup is shown all the
      // same.
      if (key) setOpenPlace(asText(key));
      setPopup({
        lng,
        lat,
        offset: 12,
        lines: [
          asText(name) || word,
          ...(Number(count) > 0 ? [`${word}: ${Number(count).toLocaleString('en')}`] : []),
        ],
      });
    }
    // Villages are tried before districts, since a village circle lies on the area of its district
    // and both are hit.
    const chosenVillage = hit('villages-circle');
    if (chosenVillage) {
      setVillage(asText(chosenVillage.properties.code));
      return true;
    }
    const code = asText(hit('ma-small', 'districts-fill')?.properties.code);
    // The open district, a press beside all areas and a district that may not be seen change
    // nothing more.
    if (!code || code === district || !maySee(code)) return undefined;
    openDistrict(code);
    return true;
  };
  const showPlace = (key: string) => {
    setOpenPlace(key);
    // A key that is not in the list leaves an empty place: it has no position, so the popup is
    // closed.
    const place = places?.find(each => each.key === key);
    const { name = '', lng, lat, count } = place ?? {};
    // A count of zero or none gives no second line. `what` is declared further down, which works
    // because this runs on a click, after the render has set it.
    const lines = [name, ...(count ? [`${what}: ${count.toLocaleString('en')}`] : [])];
    setPopup(
      lng === undefined || lat === undefined
        ? undefined
        : { lng, lat, lines, offset: isFacilities ? 44 : 12 },
    );
  };
  // The metric has to change with the layer, or the control would hold a value it does not offer.
  // District, village and period are kept, so the same area can be compared across layers.
  const chooseLayer = (next: MapLayer) => {
    setLayer(next);
    setMetric(MAP_LAYER_METRICS[next][0]);
    setOpenPlace('');
    setPopup(undefined);
  };

  // Undefined until the lists are loaded, so the activity card can leave its line out instead of
  // showing one made of nothing. Without a chosen type the lists of all types are joined.
  const activityRows = useMemo(() => {
    const type = facilityTypeOf(tab);
    const lists = Object.entries(byType.data?.lists ?? {}).filter(([each]) => !type || each === type);
    return byType.data && lists.flatMap(([, list]) => list?.facilities ?? []);
  }, [byType.data, tab]);

  const days = rangeText({ from, to });
  // The load the present view rests on: the counts for the country and for villages, the points
  // for facilities of a district. The notice and its button follow this one.
  const failed = district === '' || isByVillage ? counted : points;
  // An error over older data is no failure here: the map goes on showing that data.
  const isFailed = Boolean(failed.error) && failed.data === undefined;
  // The word for the figures on the map. Facilities of a district are named after the first metric
  // of the layer, whatever the colours were set to.
  const what = district === '' || isByVillage ? metric : MAP_LAYER_METRICS[layer][0];
  // With 8 districts told and 2 silent the list says "8 of 10 reported"; unknown ones are in
  // neither number.
  const countOf = (...states: AreaState[]) =>
    figures?.filter(({ state }) => states.includes(state)).length ?? 0;
  // Inside a district there are no figures, so the hover shows the name alone.
  const hovered = figures?.find(({ code }) => code === hover?.feature.properties.code);
  // Patients found but not placed: 100 found and 92 points leave 8 for the note on the map.
  const missing = layer === 'Patients' && points.data ? points.data.found - points.data.points.length : 0;
  // Said only once the points are loaded, meant to be shown and empty. While they load, or while
  // colours stand in for them, an empty map needs no explanation.
  const nothing =
    !hasPoints || !points.data || shownPoints.length > 0
      ? undefined
      : layer === 'Patients'
        ? 'No patient location data available'
        : layer === 'Diseases'
          ? 'No disease case data for this period'
          : undefined;
  // A facility without a place is one of the district all the same.
  const amount = points.data && ((isFacilities && places?.length) || shownPoints.length);
  // Zeros and an empty record stand in until the staff is loaded; the summary below checks
  // `byType.data` itself, so they are not shown as real numbers.
  const staff = areaStaffTotals(
    byType.data?.national ?? { doctors: 0, nurses: 0, supportStaff: 0, labWorkers: 0 },
    byType.data?.staff ?? {},
    { isChosen: district !== '', facilityCount: points.data && amount },
  );
  // Undefined becomes a dash and 0 stays "0", so the card can tell what is unknown from what is
  // none.
  const figure = (label: string, value: number | undefined) => ({
    label,
    value: value === undefined ? '—' : value.toLocaleString('en'),
  });
  const sum = points.data && sumOfCounts(shownPoints);
  // For patients a sum of 0 gives way to the number of points: 40 locations without counts show 40
  // patients. Cases have no such fallback and show the 0.
  const summary =
    layer === 'Facilities'
      ? [
          figure('Facilities', amount),
          figure('Doctors', byType.data && staff.doctors),
          figure('Nurses', byType.data && staff.nurses),
        ]
      : layer === 'Patients'
        ? [figure('Locations', amount), figure('Patients', sum || amount)]
        : [figure('Clusters', amount), figure('Cases', sum)];
  // Tells the legend what the marks stand for. A district of the patient layer without village
  // colours gives "facility", the facility layer "pins". An uncoloured country also gives "pins",
  // but outside the facility layer its legend is not drawn.
  const level = !district
    ? coloured
      ? 'district'
      : 'pins'
    : isByVillage
      ? 'village'
      : isFacilities
        ? 'pins'
        : 'facility';

  // The lists beside the map carry keys made of the choices, so another layer, area or period
  // starts them anew instead of keeping their inner state. After a position has been saved,
  // facilities and points are both loaded again, as the list and the map draw on both.
  return (
    <>
      <PageHeader
        title="Map Analytics"
        detail={days}
        back={
          <ActionIcon
            aria-label={origin === 'facilities' ? 'Back to Facilities' : 'Back to Overview'}
            size="lg"
            onClick={onBack}
          >
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
      >
        <ViewTabs
          label="Layer"
          value={layer}
          onChange={chooseLayer}
          options={MAP_ANALYTICS_LAYERS.map(value => ({ value, label: value }))}
        />
        <MapPeriodPicker value={period} onChange={setPeriod} />
      </PageHeader>
      <div className="ma-page">
        <section className="ma-card" aria-label="Map">
          <div className="ma-tools">
            <SegmentedControl
              size="xs"
              aria-label="Colour the districts by"
              data={[...MAP_LAYER_METRICS[layer], NO_COLOURS]}
              value={coloured ? metric : NO_COLOURS}
              onChange={chosen => {
                // The metric is left alone when colours are switched off, so it still names the
                // figures in the list beside the map.
                setColoured(chosen !== NO_COLOURS);
                if (chosen !== NO_COLOURS) setMetric(chosen as MapMetric);
              }}
            />
            {isFacilities && (
              <Select
                size="xs"
                w={120}
                aria-label="Type of facility"
                allowDeselect={false}
                data={[ALL_TYPES, ...Object.keys(MAP_FACILITY_TYPES)]}
                value={tab}
                onChange={chosen => setTab(chosen ?? ALL_TYPES)}
              />
            )}
            {district && (villages.data?.length ?? 0) > 0 && (
              <Select
                size="xs"
                w={190}
                searchable
                clearable
                aria-label="Village"
                placeholder="All villages"
                data={villages.data?.map(({ code, name }) => ({ value: code, label: name }))}
                value={village || null}
                onChange={code => setVillage(code ?? '')}
              />
            )}
            <Select
              size="xs"
              w={130}
              ml="auto"
              aria-label="Base map"
              allowDeselect={false}
              data={baseStyles()}
              value={base}
              onChange={chosen => {
                // A fresh choice takes back the note about the style that failed before.
                setBaseFailed(undefined);
                setBase((chosen ?? PLAIN) as BaseStyle);
              }}
            />
          </div>
          <div className="ma-map">
            <Awaited fallback={null}>
              {!boundaries.loading && (
                <MapView
                  label={`Map: ${what} by district, ${days}`}
                  base={base}
                  onBaseFailed={() => {
                    // The name is kept for the note before the plain style replaces it, since
                    // `base` no longer tells which one failed.
                    setBaseFailed(base);
                    setBase(PLAIN);
                  }}
                  overlay={overlay}
                  pins={pins}
                  box={box}
                  padding={open ? 60 : 12}
                  centre={centre}
                  onMoved={(lng, lat) => setSeen({ lng, lat })}
                  pressable={PRESSABLE}
                  onPress={press}
                  hoverable="districts-fill"
                  onHover={setHover}
                  popup={popup}
                  instead={
                    <AreaDrawing
                      label={`Map: ${what} by district, ${days}`}
                      areas={districts}
                      selected={district}
                      onArea={code => maySee(code) && openDistrict(code)}
                      fillOf={code => {
                        // The drawing gets the same states as the map: "silent" is passed on as a
                        // word and hatched there, a told value is shaded against the highest one,
                        // and the rest stays grey, as do all areas of an open district.
                        const area = figures?.find(each => each.code === code);
                        if (area?.state === 'silent') return 'silent';
                        return area?.state === 'told'
                          ? colourOf(area.value, highest(counts), '#FFFFFF')
                          : '#F1F5F9';
                      }}
                      textOf={code => {
                        // Keeps "no report" apart from a told 0, which is written as a number; an
                        // unknown area gets no text.
                        const area = figures?.find(each => each.code === code);
                        if (area?.state === 'silent') return 'no report';
                        return area?.state === 'told' ? area.value.toLocaleString('en') : '';
                      }}
                      points={
                        hasPoints
                          ? named.map(({ lng, lat, name = '', count, type }) => ({
                              lng,
                              lat,
                              name,
                              color: isFacilities ? markerStyle(type).color : '#EF4444',
                              ...(count && { text: String(count), radius: 14 }),
                            }))
                          : NONE
                      }
                    />
                  }
                />
              )}
            </Awaited>
            {isFailed ? (
              <div className="ma-over ma-failed" role="alert">
                <IconAlertTriangle size={20} />
                <span>
                  <b>{what} could not be loaded.</b>
                  The map shows the districts without figures.
                </span>
                <Button size="xs" loading={failed.loading || failed.refreshing} onClick={failed.reload}>
                  Try again
                </Button>
              </div>
            ) : (
              (coloured || district || isFacilities) && (
                <MapLegend
                  title={
                    level === 'pins'
                      ? `Facilities${district && `, ${openName}`}`
                      : `${what} by ${level}, ${days}`
                  }
                  what={what.toLowerCase()}
                  level={level}
                  most={highest(counts)}
                  zero={lookOf(base).zero}
                />
              )
            )}
            {boundaries.error && districts.features.length === 0 && (
              <div className="ma-over ma-note" role="alert">
                The boundaries of the districts could not be loaded.
              </div>
            )}
            {(nothing || baseFailed || missing > 0) && (
              <div className="ma-over ma-note" role="status">
                {nothing ||
                  (baseFailed &&
                    `The base map "${baseFailed}" could not be loaded: this is the plain one.`) ||
                  `${countedText(missing, 'record')} of patients without a place ${missing === 1 ? 'is' : 'are'} not on the map.`}
              </div>
            )}
            {hover && !popup && (
              <div className="map-hover" style={{ left: hover.x + 14, top: hover.y + 14 }}>
                <strong>{asText(hover.feature.properties.name)}</strong>
                {hovered && hovered.state !== 'unknown' && (
                  <div>
                    {metric}: {hovered.state === 'silent' ? 'no report' : hovered.value.toLocaleString('en')}
                  </div>
                )}
              </div>
            )}
            <div className="ma-world">
              {world && (
                <WorldLocator
                  centerLng={seen?.lng}
                  centerLat={seen?.lat}
                  onCenterChange={(lng, lat) => setCentre({ lng, lat })}
                />
              )}
              <ActionIcon
                variant="default"
                aria-label="Where in the world the map is"
                aria-expanded={world}
                onClick={() => setWorld(!world)}
              >
                <IconWorld size={18} />
              </ActionIcon>
            </div>
          </div>
        </section>
        <div className="ma-side">
          {district ? (
            <AreaSummaryCard
              title={openVillage?.name ?? openName}
              detail={`${openVillage ? 'Village' : 'District'} · ${layer}`}
              figures={summary}
              onClear={() => openDistrict('')}
            >
              {isFacilities && <NotLoaded of={[byType]} what="The staff of the district" />}
              {places ? (
                <PlaceList
                  key={[layer, district, village, from, to].join()}
                  by={[points, lastReports]}
                  places={places}
                  counts={!isFacilities}
                  open={openPlace}
                  onOpen={showPlace}
                  onPosition={maySurveillance('decide') ? setPlacing : undefined}
                />
              ) : (
                <p className="ma-quiet">
                  {facilities.error ? (
                    <>
                      The facilities could not be loaded.{' '}
                      <Button size="compact-xs" variant="subtle" onClick={facilities.reload}>
                        Try again
                      </Button>
                    </>
                  ) : (
                    'Looking for the facilities…'
                  )}
                </p>
              )}
              {Boolean(lastReports.error) && (
                <p className="ma-quiet">The last reports could not be loaded.</p>
              )}
            </AreaSummaryCard>
          ) : (
            <section className="ma-card" data-grows aria-label={`${what} by district`}>
              <header className="ma-head">
                <h2>{what} by district</h2>
                <small>
                  {isFailed
                    ? 'not loaded'
                    : figures && counts && `${countOf('told')} of ${countOf('told', 'silent')} reported`}
                </small>
              </header>
              {Boolean(reports.error) && !reports.data && !isFailed && (
                <p className="ma-quiet" role="alert">
                  Who has reported could not be loaded: "—" may be none.{' '}
                  <Button size="compact-xs" variant="subtle" onClick={reports.reload}>
                    Try again
                  </Button>
                </p>
              )}
              <AreaList
                key={[metric, tab, from, to].join()}
                by={[counted, reports]}
                figures={figures?.filter(({ code }) => maySee(code)) ?? NONE}
                onOpen={openDistrict}
              />
            </section>
          )}
          <LayerSummary question={question} place={openVillage?.name ?? openName} rows={activityRows} />
        </div>
      </div>
      <LayerPanels question={question} />
      {placing && (
        <SetCoordinatesModal
          facility={{ id: placing.key, name: placing.name, lat: placing.lat, lng: placing.lng }}
          countryCode={countryCode}
          onClose={() => setPlacing(undefined)}
          onSaved={() => void Promise.all([facilities.reload(), points.reload()])}
        />
      )}
    </>
  );
}
