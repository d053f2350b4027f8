import { Select } from '@mantine/core';
import { ownAreaOf } from '../services/surveillanceScope';
import { useAreas } from './useAreas';
import { useGeoScope } from './useGeoScope';

interface RegionSelectProps {
  value: string;
  onChange: (code: string) => void;
  w: number;
}

/** The region that a page tells of; whoever sees a part of the country alone finds that part, and stays there. */
export function RegionSelect({ value, onChange, w }: RegionSelectProps) {
  const { geoLevel, geoCodes, isRegionLocked } = useGeoScope();
  const { regions, nameOf } = useAreas();
  const { district } = ownAreaOf(geoLevel, geoCodes);
  return (
    <Select
      aria-label="Region"
      w={w}
      allowDeselect={false}
      disabled={isRegionLocked}
      data={[{ value: '', label: district ? nameOf(district) : 'All Regions' }, ...regions]}
      value={value}
      onChange={code => onChange(code ?? '')}
    />
  );
}
