/*
 * Prints body maps as boxes, each with a picture of both views beside the findings in words. Data
 * flows one way: PrintableBodyMaps settles the age band of each map, PrintedMap lays out the box,
 * and BodyMapFigurePrint picks the figure for that band and draws on it. Picture and list are tied
 * together by the numbers of the marks, which both take from the position in `map.marks`.
 * Geometry, outlines and burn colours come from the same modules as those of the figure on screen.
 */
import type { CSSProperties } from 'react';
import type { DateValue } from '#core/kit/dates';
import { bodyFigureGeometry, FIGURE_WIDTH } from '../../services/bodyFigureGeometry';
import type { BodyMap } from '../../services/bodyMap';
import {
  type AgeBand,
  ageBandOfMap,
  BODY_VIEWS,
  bodyMapKindLabel,
  burnDepthLabel,
  figureForAgeBand,
  markTypeLabel,
  regionLabel,
} from '../../services/bodyRegions';
import { BURN_COLORS, BURN_OUTLINE, burnOpacity, markColor } from './bodyColors';
import { bodyOutlines } from './bodyOutlines';
import { burnedPart, mapTime, markSize } from './mapTexts';

interface PrintableBodyMapsProps {
  /** Null when they could not be loaded: the paper then says so. */
  maps: readonly BodyMap[] | null | undefined;
  headingStyle?: CSSProperties;
  showHeading?: boolean;
  /** The patient's: maps carry an age of their own only where this is not on record. */
  dateOfBirth?: DateValue;
}

/** Body maps in a printed document. Only inline styles: converters to PDF see no stylesheet. */
export function PrintableBodyMaps(props: PrintableBodyMapsProps) {
  const { maps, headingStyle, showHeading = true, dateOfBirth } = props;
  // An empty list and undefined print nothing, not even the heading. Null gets past this line,
  // because `null?.length` is undefined and not 0, and is answered below.
  if (maps?.length === 0 || maps === undefined) return null;
  if (maps === null)
    return (
      <div>
        {showHeading && <div style={headingStyle}>BODY MAPS</div>}
        <div style={BOX}>The body maps could not be loaded: there may be some that are not printed here.</div>
      </div>
    );
  return (
    <div>
      {showHeading && <div style={headingStyle}>{maps.length > 1 ? 'BODY MAPS' : 'BODY MAP'}</div>}
      {maps.map(map => (
        <PrintedMap key={map.id} map={map} band={ageBandOfMap(map, dateOfBirth)} />
      ))}
    </div>
  );
}

/**
 * pageBreakInside is the older name of breakInside, for converters that know only that one. The
 * components above may use this constant although it is declared later, since they read it when
 * they render, after the module has run.
 */
const BOX: CSSProperties = {
  breakInside: 'avoid',
  pageBreakInside: 'avoid',
  border: '1px solid #d0d5dd',
  borderRadius: 6,
  padding: '8px 10px',
  marginBottom: 8,
  fontSize: 12,
  lineHeight: 1.45,
  color: '#101828',
};
/**
 * A flex item does not shrink below its longest word by default; minWidth 0 lets this column do
 * so, instead of pushing out of the box beside the fixed picture.
 */
const FINDINGS: CSSProperties = { flex: 1, minWidth: 0 };
const RED: CSSProperties = { color: '#b42318' };

/**
 * One map in one box. The role is printed only behind a name, and the age band is used for nothing
 * but the choice of figure.
 */
function PrintedMap({ map, band }: { map: BodyMap; band: AgeBand | null }) {
  const isBurn = map.kind === 'burn';
  const operation = map.theatreBooking?.procedureName;
  return (
    <div style={BOX} data-keep-together>
      <div style={{ marginBottom: 6 }}>
        <b>{bodyMapKindLabel(map.kind) ?? 'Body map'}</b> · {mapTime(map.recordedAt)}
        {map.recordedByName && ` · ${map.recordedByName}`}
        {map.recordedByName && map.recordedByRole && ` (${map.recordedByRole})`}
      </div>
      <div style={{ display: 'flex', gap: 14, alignItems: 'flex-start' }}>
        <BodyMapFigurePrint map={map} band={band} />
        <div style={FINDINGS}>
          {isBurn && <BurnLines map={map} />}
          {operation && (
            <div>
              <b>Operation:</b> {operation}
            </div>
          )}
          <ul style={{ margin: '4px 0', padding: 0, listStyle: 'none' }}>
            {findingsOf(map).map(finding => (
              <li key={finding}>{finding}</li>
            ))}
          </ul>
          {map.notes && <div style={{ whiteSpace: 'pre-line' }}>{map.notes}</div>}
        </div>
      </div>
    </div>
  );
}

/**
 * One text for each finding: the regions of a burn map, the marks of any other kind. A map without
 * them gives an empty list.
 */
function findingsOf(map: BodyMap): string[] {
  if (map.kind === 'burn') {
    // The burned part is told only when it is below 1: a region with fraction 0.5 has it after the
    // depth, a wholly burned one ends with the depth.
    return (map.burnRegions ?? []).map(
      ({ regionId, depth, fraction }) =>
        `${regionLabel(regionId)}: ${burnDepthLabel(depth)}${fraction < 1 ? `, ${burnedPart(fraction)}` : ''}`,
    );
  }
  // Numbers run through the whole list, not through each view: with marks on the front, back and
  // front, the back view shows only a 2, and the list says "2." for it.
  return (map.marks ?? []).map((mark, index) => {
    const place = `${index + 1}. ${markTypeLabel(mark.type)} — ${regionLabel(mark.regionId)}`;
    // Empty pieces are dropped before joining, so a mark without size or notes leaves no stray
    // spaces.
    return [place, markSize(mark), mark.notes && `(${mark.notes})`].filter(Boolean).join(' ');
  });
}

/**
 * Prints the figures that the map carries and calculates none. The test for a number lets 0%
 * appear, which a plain truth test would hide. A missing time of burn is said outright, while a
 * missing weight, fluid plan or referral list is left out.
 */
function BurnLines({ map }: { map: BodyMap }) {
  const { tbsaPercent, tbsaBreakdown, fluidPlan, referralFlags } = map;
  return (
    <>
      {typeof tbsaPercent === 'number' && (
        <div>
          <b>{tbsaPercent}% TBSA burned</b>
          {tbsaBreakdown &&
            ` (partial thickness ${tbsaBreakdown.partialThicknessPercent}%, full thickness ${tbsaBreakdown.fullThicknessPercent}%)`}
        </div>
      )}
      <div>
        {map.burnTime ? `Burn at ${mapTime(map.burnTime)}` : 'Time of burn not recorded'}
        {map.weightKg && ` · ${map.weightKg} kg`}
      </div>
      {fluidPlan && (
        <div>
          <b>Parkland:</b> {fluidPlan.totalMl} mL in 24 h — {fluidPlan.first8hMl} mL over the first 8 h (
          {fluidPlan.first8hRateMlPerHour} mL/h), {fluidPlan.next16hMl} mL over the next 16 h (
          {fluidPlan.next16hRateMlPerHour} mL/h).
        </div>
      )}
      {referralFlags && referralFlags.length > 0 && (
        <div style={RED}>
          <b>Burn-unit referral criteria:</b> {referralFlags.map(flag => flag.message).join(' ')}
        </div>
      )}
    </>
  );
}

/**
 * The printed width of the picture in pixels. GAP, by contrast, is in units of the viewBox and
 * shrinks with the drawing.
 */
const WIDTH = 230;
const GAP = 20;
const SANS = 'Arial, Helvetica, sans-serif';

/** Both views of one map as a picture. */
export function BodyMapFigurePrint({ map, band }: { map: BodyMap; band: AgeBand | null }) {
  const figure = figureForAgeBand(band);
  // The front's height also scales the marks and places the caption of the back view, so both
  // views of a figure need the same height.
  const { height: figureHeight } = bodyFigureGeometry(figure, 'front');
  // Two figures and the gap between them, with 18 units below for the captions. With a figure of
  // 200 by 400 that is 420 by 418 units, printed at 230 by 229 pixels.
  const [width, height] = [FIGURE_WIDTH * 2 + GAP, figureHeight + 18];
  // As on screen, the later of two entries for one region is drawn.
  const burns = new Map((map.burnRegions ?? []).map(each => [each.regionId, each]));
  // Anchored in the middle, so the x of each text is its centre. `as const` keeps the literal type
  // that a style asks for.
  const words = { fontFamily: SANS, fontWeight: 700, textAnchor: 'middle' as const };
  return (
    <svg
      width={WIDTH}
      height={Math.round((WIDTH * height) / width)}
      viewBox={`0 0 ${width} ${height}`}
      role="img"
      aria-label="Body map, front and back"
      style={{ flex: 'none' }}
    >
      {BODY_VIEWS.map((view, index) => {
        // The group below moves the second view by one figure and the gap, so everything inside it
        // can count from 0 as in the first.
        const { shapes, sideLabels } = bodyFigureGeometry(figure, view);
        const { regions, details } = bodyOutlines(figure, view);
        return (
          <g key={view} transform={`translate(${index * (FIGURE_WIDTH + GAP)} 0)`}>
            {shapes.map(({ regionId }) => {
              // A burned region is first filled with white and then with the translucent burn
              // colour: over the grey of the other regions the colour would look different from
              // its true shade.
              const burn = burns.get(regionId);
              const outline = regions.get(regionId);
              return (
                <g key={regionId}>
                  <path
                    d={outline}
                    fill={burn ? '#ffffff' : '#f2f4f7'}
                    stroke={burn ? BURN_OUTLINE : '#98a2b3'}
                    strokeWidth={1}
                    strokeLinejoin="round"
                    style={{ paintOrder: 'stroke' }}
                  />
                  {burn && (
                    <path
                      d={outline}
                      fill={BURN_COLORS[burn.depth]}
                      fillOpacity={burnOpacity(burn.fraction)}
                    />
                  )}
                </g>
              );
            })}
            {details.map(line => (
              <path
                key={line}
                d={line}
                fill="none"
                stroke="#c3cad5"
                strokeWidth={0.7}
                strokeLinecap="round"
              />
            ))}
            {(['left', 'right'] as const).map(side => (
              <text key={side} {...sideLabels[side]} fontSize={12} fill="#667085" style={words}>
                {side === 'left' ? 'L' : 'R'}
              </text>
            ))}
            {(map.marks ?? []).map((mark, place) => {
              // Marks of the other view are skipped here and not filtered out beforehand: `place`
              // has to stay the position in the whole list, or the numbers would no longer match
              // those of findingsOf.
              if (mark.view !== view) return null;
              // Marks hold parts of the width and height, so 0.5 and 0.5 is the middle of the
              // figure.
              const [x, y] = [mark.x * FIGURE_WIDTH, mark.y * figureHeight];
              return (
                <g key={mark.id}>
                  <circle
                    cx={x}
                    cy={y}
                    r={7}
                    fill={markColor(mark.type)}
                    stroke="#ffffff"
                    strokeWidth={1.5}
                  />
                  <text x={x} y={y + 3} fontSize={9} fill="#ffffff" style={words}>
                    {place + 1}
                  </text>
                </g>
              );
            })}
            <text x={FIGURE_WIDTH / 2} y={figureHeight + 14} fontSize={11} fill="#667085" style={words}>
              {view.toUpperCase()}
            </text>
          </g>
        );
      })}
    </svg>
  );
}
