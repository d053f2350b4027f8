/*
 * Draws the cheek side of one row of teeth as an SVG. buccalSites turns the teeth and their
 * measurements into sites with an x position; the small helpers turn millimetres into y positions
 * and join the sites into paths. Depth runs downwards from a common base line and recession
 * upwards, with bleeding dots above the teeth and the tooth numbers below.
 */
import { Fragment } from 'react';
import { buccalSites, type DrawnSite, type GumValues, TOOTH_WIDTH } from './periodontalRules';

/** The lower edge of the teeth, from which pockets go down and gums have drawn back upwards. */
const BASE = 34;
/**
 * Five units for each millimetre: 6 mm lies at 34 + 30 = 64, and the 9 mm line at 79 is still
 * above the tooth numbers at 93.
 */
const depth = (mm: number) => BASE + mm * 5;
/**
 * Held between 0 and 4 mm so that the line does not climb into the bleeding dots: 2 mm gives 22.8,
 * and 4 mm or more stays at 11.6. A missing recession counts as 0 and lies on the base.
 */
const margin = ({ recession }: DrawnSite) => BASE - 5.6 * Math.min(4, Math.max(0, recession ?? 0));

/**
 * One point makes no line, so fewer than two sites give undefined and the path gets no d
 * attribute. Two sites at x 6 and 18 with depths of 3 and 4 mm give "M6 49L18 54".
 */
const line = (sites: readonly DrawnSite[], y: (site: DrawnSite) => number) =>
  sites.length < 2 ? undefined : sites.map((site, at) => `${at ? 'L' : 'M'}${site.x} ${y(site)}`).join('');

interface PeriodontalTraceProps {
  teeth: readonly number[];
  measurements: ReadonlyMap<number, GumValues>;
  label: string;
}

/** One row of teeth as the probe found them: the lower the blue line, the deeper the pocket. */
export function PeriodontalTrace({ teeth, measurements, label }: PeriodontalTraceProps) {
  const sites = buccalSites(teeth, measurements);
  // Null means not probed, whereas 0 is a reading and stays in. Sites left out leave no gap: the
  // line runs straight on to the next probed one.
  const probed = sites.filter(({ pd }) => pd !== null);
  // A site with either reading belongs to the gum margin, so a probed site without recession holds
  // the line at the base.
  const edged = sites.filter(({ pd, recession }) => pd !== null || recession !== null);
  const width = teeth.length * TOOTH_WIDTH;
  return (
    <svg
      className="dn-trace"
      viewBox={`0 0 ${width} 112`}
      role="img"
      aria-label={`${label} periodontal trace`}
    >
      {[3, 6, 9].map(mm => (
        <Fragment key={mm}>
          <path className="dn-depth" data-deep={mm > 3 || undefined} d={`M0 ${depth(mm)}H${width}`} />
          <text className="dn-mm" x={-3} y={depth(mm) + 3} textAnchor="end">
            {mm}
          </text>
        </Fragment>
      ))}
      {teeth.map((tooth, at) => {
        const gums = measurements.get(tooth);
        // Trimming removes the joining space when only one mark exists, and with neither the text
        // is empty and no element is drawn.
        const marks = [gums?.mobility ? `M${gums.mobility}` : '', gums?.furcation ? '△' : '']
          .join(' ')
          .trim();
        return (
          <g key={tooth} transform={`translate(${at * TOOTH_WIDTH} 0)`}>
            <rect
              className="dn-box"
              data-measured={gums !== undefined || undefined}
              x={2}
              y={12}
              width={32}
              height={22}
              rx={4}
            />
            <text className="dn-number" x={18} y={93} textAnchor="middle">
              {tooth}
            </text>
            {marks && (
              <text className="dn-mm" x={18} y={106} textAnchor="middle">
                {marks}
              </text>
            )}
          </g>
        );
      })}
      <path className="dn-margin" data-base d={`M0 ${BASE}H${width}`} />
      <path className="dn-margin" d={line(edged, margin)} />
      <path className="dn-pocket" d={line(probed, ({ pd }) => depth(pd!))} />
      {probed.map(({ x, pd }) => (
        <circle
          key={x}
          className="dn-point"
          data-deep={pd! >= 6 || undefined}
          cx={x}
          cy={depth(pd!)}
          r={2.2}
        />
      ))}
      {sites
        .filter(({ bleeds }) => bleeds)
        .map(({ x }) => (
          <circle key={x} className="dn-blood" cx={x} cy={6} r={2.6} />
        ))}
    </svg>
  );
}
