/*
 * Draws a map into an element and turns a chosen point into a place with an address. One effect
 * builds the map once the element is there, and shares it with the text search through a ref. A
 * click drops a pin and looks up its address; a start point takes the same path. Lookups run side
 * by side, so each carries a number and only the newest may set the state. Searching for a text
 * moves the view alone: it sets neither pin nor place.
 */
import { useEffect, useRef, useState } from 'react';
import { getFacilityCountry, getFacilityLocation } from '#core/session/facilityContext';
import { countryAt, describePoint, geocode } from './mapLookups';
import { type MapPlace, pointOf, type StartPoint } from './mapPlaceRules';
import { type Geocoder, loadMapLibrary, type MapPoint, type ServiceMap } from './mapService';

// The whole world, where nothing better is known.
const EVERYWHERE = { center: { lat: 10, lng: 20 }, zoom: 2 };

export interface AddressMapState {
  /** Goes on the element that the map is drawn into. */
  mapRef: (element: HTMLDivElement | null) => void;
  place: MapPlace | undefined;
  resolving: boolean;
  /** No address was found for the point. */
  failed: boolean;
  /** The service itself is out of reach. */
  unavailable: boolean;
  /** Moves the map to a text's place; false when nothing is known by it. */
  goTo: (text: string) => Promise<boolean>;
}

interface AddressMapOptions {
  initial?: StartPoint | null;
  pinLabel?: string;
  /** The person chose another point on the map. */
  onPoint: () => void;
}

/** The map of the address picker: a click drops the pin, and the last point's address wins. */
export function useAddressMap({ initial, pinLabel, onPoint }: AddressMapOptions): AddressMapState {
  const [element, setElement] = useState<HTMLDivElement | null>(null);
  const [place, setPlace] = useState<MapPlace>();
  const [resolving, setResolving] = useState(false);
  const [failed, setFailed] = useState(false);
  const [unavailable, setUnavailable] = useState(false);
  const built = useRef<{ map: ServiceMap; geocoder: Geocoder }>(undefined);
  // Holds the newest options, so that the building effect depends on the element alone; a new
  // callback from the parent would otherwise tear down the map and its pin.
  const start = useRef({ initial, pinLabel, onPoint });
  useEffect(() => {
    start.current = { initial, pinLabel, onPoint };
  });

  useEffect(() => {
    if (!element) return;
    // Set by the cleanup; what was awaited must look at it before it touches the map or the state.
    let gone = false;
    let turn = 0;
    let removePin = () => {};

    const build = async () => {
      const library = await loadMapLibrary();
      if (gone) return;
      const given = pointOf(start.current.initial);
      const facility = getFacilityLocation();
      const country = getFacilityCountry();
      // The nearer the known place, the closer the view: the given point, then the facility, then
      // the world.
      const view = given
        ? { center: given, zoom: 15 }
        : facility
          ? { center: facility, zoom: 12 }
          : EVERYWHERE;
      const map = new library.Map(element, {
        ...view,
        mapTypeControl: false,
        streetViewControl: false,
        fullscreenControl: false,
        zoomControl: true,
        gestureHandling: 'greedy',
      });
      const geocoder = new library.Geocoder();
      const places = new library.places.PlacesService(map);
      built.current = { map, geocoder };

      const dropPin = (position: MapPoint, label: string) => {
        // One pin stands at a time: the former goes with its bubble before the next is made.
        removePin();
        const pin = new library.Marker({ position, map });
        // As an element: a label is text that people wrote, never markup.
        const content = document.createElement('span');
        content.textContent = label;
        const bubble = new library.InfoWindow({ content });
        bubble.open({ map, anchor: pin });
        removePin = () => {
          bubble.close();
          pin.setMap(null);
        };
      };
      const resolve = async (point: MapPoint) => {
        // With two quick clicks the first lookup holds 1 while the counter is at 2, so its late
        // answer is dropped. It doesn't end the waiting state either, which belongs to the second.
        turn += 1;
        const own = turn;
        setResolving(true);
        setFailed(false);
        // A lookup that throws counts as no address, so it doesn't reach the handler that calls
        // the whole service unavailable.
        const found = await describePoint(point, geocoder, places).catch(() => undefined);
        if (gone || own !== turn) return;
        setResolving(false);
        setFailed(!found);
        const nowhere = { formattedAddress: '', village: '', country: '' };
        // Without an address the place still carries the coordinates, with empty texts, so the
        // chosen point isn't lost.
        setPlace(found ?? { latitude: point.lat, longitude: point.lng, ...nowhere });
      };

      map.addListener('click', ({ latLng }) => {
        if (!latLng) return;
        const point = { lat: latLng.lat(), lng: latLng.lng() };
        start.current.onPoint();
        dropPin(point, start.current.pinLabel || 'Destination');
        resolve(point);
      });
      if (given) {
        const { initial: from, pinLabel: name } = start.current;
        dropPin(given, from?.label || name || 'Destination');
        await resolve(given);
      } else if (!facility && country) {
        // With neither a point nor a facility location, the country is shown over the world view
        // already drawn.
        showPlace(map, await geocode(geocoder, { address: country }), 5);
      }
    };
    // Catches a library that fails to load as well as a failed country lookup; after the cleanup
    // nothing is set.
    build().catch(() => gone || setUnavailable(true));

    return () => {
      gone = true;
      removePin();
      built.current = undefined;
    };
  }, [element]);

  const goTo = async (text: string) => {
    if (!built.current) return false;
    const { map, geocoder } = built.current;
    // The same village name exists in many countries: the facility's own comes first.
    const country = getFacilityCountry() ?? (await countryNearFacility(geocoder));
    // An empty country skips this search, and the text is then looked up by itself, as it is when
    // the country yields nothing.
    const near = country ? await geocode(geocoder, { address: `${text}, ${country}` }) : [];
    const found = near.length > 0 ? near : await geocode(geocoder, { address: text });
    return showPlace(map, found, 15);
  };

  return { mapRef: setElement, place, resolving, failed, unavailable, goTo };
}

async function countryNearFacility(geocoder: Geocoder): Promise<string> {
  const facility = getFacilityLocation();
  return facility ? countryAt(facility, geocoder) : '';
}

function showPlace(map: ServiceMap, answers: Awaited<ReturnType<typeof geocode>>, zoom: number): boolean {
  const geometry = answers[0]?.geometry;
  // An area fits the view to its size, and the zoom is then unused; it counts only for a bare
  // location.
  const bounds = geometry?.viewport ?? geometry?.bounds;
  if (bounds) map.fitBounds(bounds);
  else if (geometry?.location) {
    map.panTo(geometry.location);
    map.setZoom(zoom);
  }
  return Boolean(bounds || geometry?.location);
}
