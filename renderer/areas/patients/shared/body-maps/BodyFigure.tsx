/*
 * Draws the front or the back of the body as an SVG and reports where somebody points on it. It
 * keeps no marks of its own: marks, burns and the selection come in as props, and choices go out
 * through onPlace and onSelectMark, so a new mark shows only once the caller hands it in. Pointer
 * and keyboard both end in `place`, the one with the spot that was hit, the other with the centre
 * of the region.
 */
import { type KeyboardEvent, type MouseEvent, useRef } from 'react';
import { bodyFigureGeometry, normalisedPoint, shapeCentroid } from '../../services/bodyFigureGeometry';
import type { BodyMark, BurnRegion } from '../../services/bodyMap';
import {
  type BodyFigureName,
  type BodyView,
  markGroup,
  markTypeLabel,
  regionLabel,
} from '../../services/bodyRegions';
import { BURN_COLORS, BURN_OUTLINE, burnOpacity } from './bodyColors';
import { bodyOutlines } from './bodyOutlines';
import './body-figure.css';

/** Where somebody pointed, as marks are stored. */
export interface BodyPlace {
  view: BodyView;
  regionId: string;
  /**
   * A part of the figure's width, as y is of its height: marks are drawn at x * geometry.width, so
   * 0.25 on a figure 200 wide stands at 50. The same mark therefore fits a drawing of any size.
   */
  x: number;
  y: number;
}

interface BodyFigureProps {
  figure?: BodyFigureName;
  view: BodyView;
  /** All marks of the map; those of this view are drawn. */
  marks?: readonly BodyMark[];
  /** The number shown on each mark, by its identifier. */
  markNumbers?: ReadonlyMap<string, number>;
  selectedMarkId?: string | null;
  burnRegions?: readonly BurnRegion[];
  /** What happens when a region is chosen: "Shade burn". */
  actionLabel?: string;
  /** Without it the figure only shows. */
  onPlace?: (place: BodyPlace) => void;
  onSelectMark?: (id: string) => void;
}

/**
 * The two keys that press a native button. An SVG group does not turn them into clicks, so regions
 * and marks listen for them themselves.
 */
const isChosenBy = ({ key }: KeyboardEvent) => key === 'Enter' || key === ' ';

/** One view of the body, on which marks are placed and burns are shaded. */
export function BodyFigure(props: BodyFigureProps) {
  const { figure = 'adult', view, marks = [], markNumbers, selectedMarkId, burnRegions = [] } = props;
  const { actionLabel = 'Add mark', onPlace, onSelectMark } = props;
  const drawing = useRef<SVGSVGElement>(null);
  const geometry = bodyFigureGeometry(figure, view);
  const { regions, details } = bodyOutlines(figure, view);
  // One burn for each region: of two entries with the same regionId the later one is drawn.
  const burns = new Map(burnRegions.map(each => [each.regionId, each]));
  const name = view === 'front' ? 'Front' : 'Back';

  const place = (regionId: string, point: { x: number; y: number }) =>
    onPlace?.({ view, regionId, ...normalisedPoint(geometry, point) });
  // In units of the viewBox, like the result of pointAt. The `!` holds because each regionId that
  // gets here was taken from geometry.shapes.
  const centreOf = (regionId: string) =>
    shapeCentroid(geometry.shapes.find(shape => shape.regionId === regionId)!);
  const pointAt = (event: MouseEvent, regionId: string) => {
    const screen = drawing.current?.getScreenCTM();
    // There is no matrix while the drawing is not rendered; the centre of the region serves
    // instead.
    if (!screen) return centreOf(regionId);
    // Turns pixels of the window into units of the viewBox, whatever the scale and scroll
    // position. If the drawing starts at 100 pixels and shows at twice its size, a click at 300
    // becomes 100.
    return new DOMPoint(event.clientX, event.clientY).matrixTransform(screen.inverse());
  };
  const region = (regionId: string) => {
    const burn = burns.get(regionId);
    const outline = regions.get(regionId);
    const label = regionLabel(regionId);
    // Undefined without onPlace, and spreading that adds nothing: the region then has no role, no
    // tab stop and no handlers.
    const button = onPlace && {
      role: 'button',
      tabIndex: 0,
      'aria-label': `${actionLabel}: ${label}`,
      onClick: (event: MouseEvent) => place(regionId, pointAt(event, regionId)),
      onKeyDown: (event: KeyboardEvent) => {
        if (!isChosenBy(event)) return;
        // Space would otherwise scroll the page.
        event.preventDefault();
        place(regionId, centreOf(regionId));
      },
    };
    return (
      <g key={regionId} className="bf-region" data-region={regionId} {...button}>
        <title>{label}</title>
        <path className="bf-skin" d={outline} style={burn && { stroke: BURN_OUTLINE }} />
        {burn && (
          <path
            className="bf-burn"
            d={outline}
            fill={BURN_COLORS[burn.depth]}
            fillOpacity={burnOpacity(burn.fraction)}
          />
        )}
      </g>
    );
  };

  // SVG paints in document order: regions first, then detail lines and side letters, and marks
  // last, so that no region covers a mark.
  return (
    <figure className="bf">
      {/* biome-ignore lint/a11y/useSemanticElements: a drawing can hold no fieldset */}
      <svg ref={drawing} viewBox={`0 0 ${geometry.width} ${geometry.height}`} role="group">
        <title>{`${name} of body`}</title>
        {geometry.shapes.map(shape => region(shape.regionId))}
        {details.map(line => (
          <path key={line} className="bf-detail" d={line} />
        ))}
        {(['left', 'right'] as const).map(side => (
          <text key={side} className="bf-side" {...geometry.sideLabels[side]}>
            {side === 'left' ? 'L' : 'R'}
          </text>
        ))}
        {marks
          .filter(mark => mark.view === view)
          .map(mark => {
            // A mark that has no number from the caller is still drawn, with an empty label.
            const number = markNumbers?.get(mark.id) ?? '';
            const words = `${number} ${markTypeLabel(mark.type)} — ${regionLabel(mark.regionId)}`;
            const isSelected = mark.id === selectedMarkId;
            const choose = onSelectMark && {
              role: 'button',
              tabIndex: 0,
              'aria-pressed': isSelected,
              onClick: (event: MouseEvent) => {
                // Selecting a mark ends the click here, so that handlers on elements around it do
                // not act on it too.
                event.stopPropagation();
                onSelectMark(mark.id);
              },
              onKeyDown: (event: KeyboardEvent) => {
                if (!isChosenBy(event)) return;
                event.preventDefault();
                onSelectMark(mark.id);
              },
            };
            return (
              <g
                key={mark.id}
                className="bf-mark"
                data-group={markGroup(mark.type)}
                transform={`translate(${mark.x * geometry.width} ${mark.y * geometry.height})`}
                {...choose}
              >
                <title>{words}</title>
                {isSelected && <circle className="bf-ring" r={10} />}
                <circle r={7} />
                <text>{number}</text>
              </g>
            );
          })}
      </svg>
      <figcaption>{name}</figcaption>
    </figure>
  );
}
