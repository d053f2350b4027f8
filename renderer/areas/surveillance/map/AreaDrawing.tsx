/*
 * Draws areas and points as plain SVG, fitted to the selected area or, without one, to all of
 * them. A box is taken from the shapes, a projection is made from the box, and outlines, names and
 * points go through that same projection, so they stay in place against each other. Colours and
 * texts come from the caller by area code and are asked for on each render, apart from the stored
 * outlines.
 */
import type { Feature, FeatureCollection, Position } from 'geojson';
import { useId, useMemo } from 'react';
import { asText } from '#core/kit/answers';
import { type Box, boxOf } from '../services/geo/shapes';

export interface DrawnPoint {
  lng: number;
  lat: number;
  name: string;
  color: string;
  radius?: number;
  text?: string;
}

interface AreaDrawingProps {
  label: string;
  areas: FeatureCollection;
  /** The colour of an area; "silent" for the one that reported nothing. */
  fillOf?: (code: string) => string;
  /** What stands under an area's name. */
  textOf?: (code: string) => string;
  selected?: string;
  points?: readonly DrawnPoint[];
  onArea?: (code: string) => void;
}

/**
 * Width of the drawing in its own units; the height follows from the box, and the page scales the
 * whole.
 */
const WIDTH = 1000;

/** Places on a flat page, as wide as they are at this height of the globe. */
function projection([west, south, east, north]: Box) {
  // A degree of longitude shrinks towards the poles. For a box from 0 to 10 east and 55 to 65
  // north the middle is 60, so the factor is 0.5, the scale 1000 / (10 × 0.5) = 200 and the height
  // 2000.
  const narrower = Math.cos((((south + north) / 2) * Math.PI) / 180);
  const scale = WIDTH / ((east - west) * narrower);
  return {
    height: (north - south) * scale,
    // Counted down from the north edge, because y grows downwards in SVG.
    at: ([lng = 0, lat = 0]: Position) => [(lng - west) * narrower * scale, (north - lat) * scale] as const,
  };
}

function pathOf({ geometry }: Feature, at: ReturnType<typeof projection>['at']): string {
  // A single polygon is wrapped to have the depth of a multipolygon, so both go through the same
  // steps. Other kinds of geometry give an empty path.
  const parts =
    geometry.type === 'Polygon'
      ? [geometry.coordinates]
      : geometry.type === 'MultiPolygon'
        ? geometry.coordinates
        : [];
  return parts
    .flat()
    .map(ring => `M${ring.map(place => at(place).map(each => each.toFixed(1))).join('L')}Z`)
    .join('');
}

/** The districts without the map library: for computers on which it cannot draw. It neither moves nor comes nearer. */
export function AreaDrawing(props: AreaDrawingProps) {
  const { label, areas, fillOf, textOf, selected, points = [], onArea } = props;
  // Two drawings on one page would otherwise share the id of the hatching.
  const pattern = useId();
  const shown = areas.features.find(({ properties }) => properties?.code === selected);
  // Outlines are costly and depend on the areas and the selection alone, so new figures do not
  // build them again. A name stands at the `label` property of its area, or at the south-west
  // corner of its box.
  const drawn = useMemo(() => {
    const box = boxOf(...(shown ? [shown] : areas.features));
    // Without any shape there is no box and thus no scale; the component then draws nothing.
    if (!box) return undefined;
    const { height, at } = projection(box);
    return {
      at,
      height,
      paths: areas.features.map(area => ({
        code: asText(area.properties?.code),
        name: asText(area.properties?.name),
        path: pathOf(area, at),
        label: at((area.properties?.label as Position | undefined) ?? boxOf(area)?.slice(0, 2) ?? []),
      })),
    };
  }, [areas, shown]);
  if (!drawn) return null;
  const fill = (code: string) => {
    const colour = fillOf?.(code) ?? '#F1F5F9';
    // The word "silent" is no colour: it is swapped for the hatching defined in the drawing below.
    return colour === 'silent' ? `url(#${pattern})` : colour;
  };
  return (
    <svg
      className="map-drawing"
      viewBox={`-10 -10 ${WIDTH + 20} ${drawn.height + 20}`}
      role="img"
      aria-label={label}
    >
      <pattern id={pattern} width={12} height={12} patternUnits="userSpaceOnUse">
        <rect width={12} height={12} fill="#F1F5F9" />
        <path d="M0 12L12 0" stroke="#94A3B8" strokeWidth={1.6} />
      </pattern>
      {drawn.paths.map(({ code, name, path }) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the list beside it does the same by keyboard
        <path
          key={code}
          d={path}
          fill={fill(code)}
          stroke={code === selected ? '#0F172A' : '#64748B'}
          strokeWidth={code === selected ? 3 : 1}
          onClick={() => onArea?.(code)}
        >
          <title>{[name, textOf?.(code)].filter(Boolean).join(': ')}</title>
        </path>
      ))}
      {!selected &&
        drawn.paths.map(({ code, name, label: [x, y] }) => (
          <text key={code} x={x} y={y} textAnchor="middle" fontSize={13}>
            {name}
            <tspan x={x} dy={16} fontWeight={700}>
              {textOf?.(code)}
            </tspan>
          </text>
        ))}
      {points.map(({ lng, lat, name, color, radius = 7, text }) => {
        // Points use the projection of the stored outlines, so they move along when the selection
        // changes the box.
        const [x, y] = drawn.at([lng, lat]);
        return (
          <g key={`${name} ${lng} ${lat}`}>
            <circle cx={x} cy={y} r={radius} fill={color} stroke="#fff" strokeWidth={2}>
              <title>{name}</title>
            </circle>
            <text x={x} y={y + 4} textAnchor="middle" fontSize={12} fill="#fff">
              {text}
            </text>
          </g>
        );
      })}
    </svg>
  );
}
