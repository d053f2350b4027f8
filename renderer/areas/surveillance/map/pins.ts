import { iconUrl } from '#ui/shell/icon';
import { collection, type Overlay, pointFeature } from './overlay';

export interface MapPin {
  key: string;
  lng: number;
  lat: number;
  name: string;
  color: string;
  /** The kit's picture of its kind. */
  icon: string;
  /** A small square in place of a pin: for what is no facility of a known kind. */
  square?: boolean;
  /** Has not reported for days. */
  offline?: boolean;
  onPress: () => void;
}

/** More elements than that would no longer follow the map: they are drawn on it, as dots. */
export const MANY_PINS = 400;

/** The same map with its facilities as dots. */
export const withDots = (overlay: Overlay, pins: readonly MapPin[]): Overlay => ({
  sources: {
    ...overlay.sources,
    dots: {
      type: 'geojson',
      data: collection(
        pins.map((pin, at) =>
          pointFeature(pin, {
            at,
            color: pin.offline ? '#FFFFFF' : pin.color,
            edge: pin.offline ? '#DC2626' : '#FFFFFF',
          }),
        ),
      ),
    },
  },
  layers: [
    ...overlay.layers,
    {
      id: 'dots',
      type: 'circle',
      source: 'dots',
      paint: {
        'circle-radius': 5,
        'circle-color': ['get', 'color'],
        'circle-stroke-color': ['get', 'edge'],
        'circle-stroke-width': 2,
      },
    },
  ],
});

/**
 * Seen from afar it is a dot, from near a pin that stands on its place. The lists beside the map hold the same facilities
 * for the keyboard, so that nobody has to go through a hundred pins.
 */
export function pinElement(pin: MapPin, isPlacing: () => boolean): HTMLElement {
  const element = document.createElement('div');
  element.className = 'map-pin';
  element.toggleAttribute('data-square', Boolean(pin.square));
  element.toggleAttribute('data-offline', Boolean(pin.offline));
  element.style.setProperty('--pin', pin.color);
  element.style.setProperty('--icon', `url("${iconUrl(pin.icon)}")`);
  element.title = pin.name;
  const shape = document.createElement('span');
  shape.append(document.createElement('i'));
  element.append(shape);
  element.addEventListener('click', event => {
    if (isPlacing()) return;
    // Else the district under it would be chosen, too.
    event.stopPropagation();
    pin.onPress();
  });
  return element;
}
