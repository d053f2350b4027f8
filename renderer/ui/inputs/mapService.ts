/*
 * Describes the part of the map service that is used here and loads its script on demand. The
 * library is found as a global of the window, which the script sets. Callers of loadMapLibrary
 * share one promise while loading is under way; once the global is there, it is returned without
 * touching the page. A failed attempt leaves neither a script element nor a promise behind.
 */
import { settings } from '#core/config/settings';

/** What the address picker uses of the online map service. */
export interface MapPoint {
  lat: number;
  lng: number;
}

/** Points arrive from the service with functions in place of numbers. */
export interface ServicePoint {
  lat(): number;
  lng(): number;
}

export interface AddressComponent {
  long_name: string;
  short_name?: string;
  types: string[];
}

export interface FoundAddress {
  formatted_address?: string;
  address_components?: AddressComponent[];
  geometry?: { viewport?: object; bounds?: object; location?: ServicePoint };
}

export interface FoundPlace extends FoundAddress {
  place_id?: string;
  name?: string;
  vicinity?: string;
}

export interface ServiceMap {
  addListener(event: 'click', listener: (click: { latLng?: ServicePoint | null }) => void): void;
  fitBounds(bounds: object): void;
  panTo(point: MapPoint | ServicePoint): void;
  setZoom(zoom: number): void;
}

interface Pin {
  setMap(map: ServiceMap | null): void;
}

interface Bubble {
  open(options: { map: ServiceMap; anchor: Pin }): void;
  close(): void;
}

/**
 * The answer may be null, so the status has to be looked at before the list is used.
 */
type Answered<T> = (answer: T[] | null, status: string) => void;

export interface Geocoder {
  geocode(question: { location: MapPoint } | { address: string }, answered: Answered<FoundAddress>): unknown;
}

export interface Places {
  nearbySearch(question: { location: MapPoint; radius: number }, answered: Answered<FoundPlace>): void;
  getDetails(
    question: { placeId: string; fields: string[] },
    answered: (place: FoundPlace | null, status: string) => void,
  ): void;
}

export interface MapLibrary {
  Map: new (element: HTMLElement, options: Record<string, unknown>) => ServiceMap;
  Marker: new (options: { position: MapPoint; map: ServiceMap }) => Pin;
  InfoWindow: new (options: { content: Node }) => Bubble;
  Geocoder: new () => Geocoder;
  places: { PlacesService: new (map: ServiceMap) => Places };
}

/**
 * Read anew at each call, because the global appears only after the script has run.
 */
const present = () => (window as { google?: { maps?: MapLibrary } }).google?.maps;

/**
 * Set only while a script is loading; it keeps several pickers opened together from adding several
 * scripts.
 */
let loading: Promise<MapLibrary> | undefined;

/** Whether this installation has an online map at all. */
export const hasOnlineMap = (): boolean => settings.mapScriptUrl !== '' || present() !== undefined;

/** Brings the service's script into the page, once; after a failure the next picker tries again. */
export function loadMapLibrary(): Promise<MapLibrary> {
  const library = present();
  if (library) return Promise.resolve(library);
  loading ??= new Promise<MapLibrary>((resolve, reject) => {
    const address = new URL(settings.mapScriptUrl, document.baseURI);
    // Setting replaces a parameter of the same name that the configured address already has, where
    // appending would double it.
    address.searchParams.set('key', settings.mapKey);
    address.searchParams.set('libraries', 'places');
    address.searchParams.set('v', 'weekly');
    const script = document.createElement('script');
    const fail = () => {
      // The dead element is taken out so that a new attempt can add its own.
      script.remove();
      reject(new Error('The map could not be loaded.'));
    };
    script.src = address.href;
    script.async = true;
    script.defer = true;
    script.onerror = fail;
    script.onload = () => {
      // A script may load without providing the library, for example when the address yields
      // something else. That counts as a failure, too.
      const loaded = present();
      if (loaded) resolve(loaded);
      else fail();
    };
    // Adding the element starts the request, so the handlers are attached before.
    document.head.append(script);
  }).finally(() => {
    // Runs after success as well as failure. After success present() answers further calls; after
    // failure the empty variable lets the next call start again.
    loading = undefined;
  });
  return loading;
}
