/*
 * Draws the tiles, the ring card and the area filter of the facilities page. Nothing here loads or
 * keeps state: figures, trends and chosen codes come in as props, and a choice goes back through
 * callbacks. Figures may arrive as text, so the cards decide themselves what can be formatted as a
 * number and what is shown as it stands.
 */
import { Select } from '@mantine/core';
import { IconArrowDown, IconArrowUp, IconBuildingHospital, IconChevronRight } from '@tabler/icons-react';
import type { CSSProperties, ReactNode } from 'react';
import { asNumber, type Fields } from '#core/kit/answers';
import { areaOptions } from '../map/areaOptions';
import type { ActivityTile } from './activityRules';

interface FacilityActivityCardProps extends ActivityTile {
  icon: ReactNode;
}

/**
 * Thousands are separated in a bare run of four or more digits: '12345' becomes '12,345', while
 * '999', '3.5' or a dash stays as it is. The trend is left out where it is not known.
 */
export function FacilityActivityCard(props: FacilityActivityCardProps) {
  const { label, value, trend, isTrendKnown, icon } = props;
  // The direction is read from the text of the trend: '+4%' points up.
  const isUp = trend.startsWith('+');
  const Arrow = isUp ? IconArrowUp : IconArrowDown;
  return (
    <article className="surv-fac-tile">
      <i>{icon}</i>
      <span>{label}</span>
      <h3>{/^\d{4,}$/.test(value) ? Number(value).toLocaleString('en') : value}</h3>
      {isTrendKnown && (
        <small title="Compared with the days before">
          <Arrow size={13} aria-hidden />
          {trend}
        </small>
      )}
    </article>
  );
}

interface FacilityStatCardProps {
  label: string;
  subLabel: string;
  typeLabel: string;
  value: string;
  trend?: string;
  icon?: ReactNode;
  color: string;
  /**
   * A percentage without its sign, as a number or as text. Where asNumber finds no number in it,
   * the ring stays empty and the card says 'Not reported'.
   */
  progress: number | string;
}

const RADIUS = 22;
/**
 * The length of the whole ring, about 138.2. The arc is one dash of the filled share followed by a
 * gap of the full length, so 75 draws about 103.7 and the dash does not come round again. The arc
 * is turned by -90 degrees to start at the top.
 */
const AROUND = 2 * Math.PI * RADIUS;

/** How full something is, as a ring. */
export function FacilityStatCard(props: FacilityStatCardProps) {
  const { label, subLabel, typeLabel, value, trend, color, progress } = props;
  const { icon = <IconBuildingHospital size={18} /> } = props;
  const known = asNumber(progress);
  // Keeps the arc between empty and full: 130 fills the ring once, while the text beside it still
  // says 130%.
  const part = Math.max(0, Math.min(100, known ?? 0));
  const ring = { cx: 30, cy: 30, r: RADIUS, fill: 'none', strokeWidth: 5 };
  return (
    <article className="surv-fac-stat" style={{ '--tone': color } as CSSProperties}>
      <div>
        <h4>
          <i>{icon}</i>
          {label}
        </h4>
        <span>{subLabel}</span>
        <small>{typeLabel}</small>
        <strong>{value}</strong>
        {trend && (
          <footer>
            Trend: <b data-trend={trend.startsWith('+') ? 'up' : 'down'}>{trend}</b>
          </footer>
        )}
      </div>
      <div className="surv-fac-ring">
        <svg width={60} height={60} viewBox="0 0 60 60" aria-hidden="true">
          <circle {...ring} stroke="#F1F5F9" />
          <circle
            {...ring}
            className="surv-fac-arc"
            stroke={color}
            strokeLinecap="round"
            strokeDasharray={`${(AROUND * part) / 100} ${AROUND}`}
            transform="rotate(-90 30 30)"
          />
        </svg>
        <span>{known === undefined ? '—' : `${progress}%`}</span>
        <div className="mw-tip">
          <b>{typeLabel || label}</b>
          {known === undefined ? 'Not reported' : `${progress}% capacity`}
        </div>
      </div>
    </article>
  );
}

/**
 * Areas are chosen by code, and an empty code stands for all of them. `locked` closes the district
 * as well, `regionLocked` the region alone.
 */
interface GeoFilterBarProps {
  regions: readonly Fields[];
  districts: readonly Fields[];
  selectedRegion: string;
  selectedDistrict: string;
  onRegionChange: (code: string) => void;
  onDistrictChange: (code: string) => void;
  locked?: boolean;
  /** Whoever sees one region chooses among its districts. */
  regionLocked?: boolean;
  countryName?: string;
}

/** Country, region, district: each narrows what stands below. */
export function GeoFilterBar(props: GeoFilterBarProps) {
  const { selectedRegion, selectedDistrict, onRegionChange, onDistrictChange, locked = false } = props;
  // Without a word about the region it follows `locked`; an explicit false would leave it open.
  const { regionLocked = locked } = props;
  const [regions, districts] = [
    areaOptions(props.regions, 'region'),
    areaOptions(props.districts, 'district'),
  ];
  // An empty code gives an empty text, so the caption falls through from district to region to
  // 'National View'. A code missing from the list is shown itself.
  const nameIn = (areas: typeof regions, code: string) =>
    code && (areas.find(({ value }) => value === code)?.label ?? code);
  const chevron = <IconChevronRight size={15} color="#94A3B8" aria-hidden />;
  return (
    <div className="surv-fac-geo">
      <b>{props.countryName || 'Country'}</b>
      {chevron}
      <Select
        aria-label="Region"
        w={140}
        allowDeselect={false}
        disabled={regionLocked}
        data={[{ value: '', label: 'All Regions' }, ...regions]}
        value={selectedRegion}
        onChange={code => {
          // A district belongs to its region, so choosing another region empties the district too;
          // otherwise the filter would hold a pair that does not fit together.
          onRegionChange(code ?? '');
          onDistrictChange('');
        }}
      />
      {chevron}
      <Select
        aria-label="District"
        w={160}
        allowDeselect={false}
        disabled={locked || !selectedRegion || districts.length === 0}
        data={[{ value: '', label: 'All Districts' }, ...districts]}
        value={selectedDistrict}
        onChange={code => onDistrictChange(code ?? '')}
      />
      {!locked && (selectedRegion || selectedDistrict) && !(regionLocked && !selectedDistrict) && (
        <button
          type="button"
          onClick={() => {
            // Whoever is bound to one region keeps it and clears the district alone; the button
            // appears for them once a district is chosen.
            if (!regionLocked) onRegionChange('');
            onDistrictChange('');
          }}
        >
          Clear
        </button>
      )}
      <span>{nameIn(districts, selectedDistrict) || nameIn(regions, selectedRegion) || 'National View'}</span>
    </div>
  );
}
