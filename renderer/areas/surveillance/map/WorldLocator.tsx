/*
 * Draws a small world map with a dot at the current centre, and turns a press or drag on it into a
 * new centre. Both ways share one linear scale pinned to the reference point: locatorPoint goes
 * from degrees to drawing units, locatorPlace back. The component's state holds just whether a
 * drag is on; the dot follows the props, so it moves once the parent hands back the centre it was
 * told.
 */
import { type PointerEvent, useState } from 'react';
import { MAP_REFERENCE_LATITUDE, MAP_REFERENCE_LONGITUDE } from './mapVocabulary';
import { WORLD_OUTLINE } from './worldOutline';

export const LOCATOR_ANCHOR_X = 354.29;
export const LOCATOR_ANCHOR_Y = 92.8;
export const LOCATOR_ANCHOR_SIZE = 12.04;

const [WIDTH, HEIGHT] = [420, 254];
const [PER_LNG, PER_LAT] = [WIDTH / 360, HEIGHT / 180];
/**
 * The reference point stands at 354.29 + 6.02 = 360.31 across and 92.8 + 6.02 = 98.82 down.
 */
const CENTRE_X = LOCATOR_ANCHOR_X + LOCATOR_ANCHOR_SIZE / 2;
const CENTRE_Y = LOCATOR_ANCHOR_Y + LOCATOR_ANCHOR_SIZE / 2;

const xOf = (lng: number) => CENTRE_X + (lng - MAP_REFERENCE_LONGITUDE) * PER_LNG;

/** Where a place stands in the drawing: on the side of the date line on which the reference point is near. */
export function locatorPoint(lng: number, lat: number): { x: number; y: number } {
  // A full turn is 420 units, so the three candidates stand that far apart and the one nearest the
  // reference point wins.
  const [x = 0] = [lng, lng + 360, lng - 360]
    .map(xOf)
    .sort((a, b) => Math.abs(a - CENTRE_X) - Math.abs(b - CENTRE_X));
  return { x, y: CENTRE_Y + (MAP_REFERENCE_LATITUDE - lat) * PER_LAT };
}

/** The place that somebody points at, in parts of the drawing's width and height. */
export function locatorPlace(across: number, down: number): [lng: number, lat: number] {
  const lng = MAP_REFERENCE_LONGITUDE + (across * WIDTH - CENTRE_X) / PER_LNG;
  const lat = MAP_REFERENCE_LATITUDE - (down * HEIGHT - CENTRE_Y) / PER_LAT;
  // 200 degrees comes back as -160. Web Mercator maps end just beyond 85 degrees of latitude.
  return [lng > 180 ? lng - 360 : lng < -180 ? lng + 360 : lng, Math.max(-85, Math.min(85, lat))];
}

interface WorldLocatorProps {
  centerLng?: number;
  centerLat?: number;
  onCenterChange: (lng: number, lat: number) => void;
}

/** Shows where in the world the map is, and takes it elsewhere. */
export function WorldLocator(props: WorldLocatorProps) {
  const { centerLng = MAP_REFERENCE_LONGITUDE, centerLat = MAP_REFERENCE_LATITUDE, onCenterChange } = props;
  const [dragging, setDragging] = useState(false);
  const { x, y } = locatorPoint(centerLng, centerLat);
  const report = (event: PointerEvent<SVGSVGElement>) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    onCenterChange(...locatorPlace((event.clientX - left) / width, (event.clientY - top) / height));
  };
  const end = (event: PointerEvent<SVGSVGElement>) => {
    setDragging(false);
    event.currentTarget.releasePointerCapture(event.pointerId);
  };
  return (
    <svg
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      role="img"
      aria-label="Where in the world the map is"
      className="ma-locator"
      style={{ cursor: dragging ? 'grabbing' : 'grab', touchAction: 'none' }}
      onPointerDown={event => {
        // Capture keeps moves and the release coming here when the pointer leaves the drawing.
        event.currentTarget.setPointerCapture(event.pointerId);
        setDragging(true);
        report(event);
      }}
      onPointerMove={event => dragging && report(event)}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <path d={WORLD_OUTLINE} fill="#CBD5E1" />
      <circle cx={x} cy={y} r={LOCATOR_ANCHOR_SIZE / 2} fill="#4599F6" pointerEvents="none" />
    </svg>
  );
}
