import { iconUrl } from '#ui/shell/icon';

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
