import { Skeleton } from '@mantine/core';
import {
  IconBed,
  IconBedFlat,
  IconBedOff,
  IconBookmark,
  IconCircleCheck,
  IconSparkles,
  IconTool,
} from '@tabler/icons-react';
import type { Ward } from '../services/bedManagementService';
import { bedFigures, type FigureName } from './wardRules';

const ICONS: Record<FigureName, typeof IconBed> = {
  total: IconBed,
  occupied: IconBedFlat,
  available: IconCircleCheck,
  cleaning: IconSparkles,
  maintenance: IconTool,
  reserved: IconBookmark,
  other: IconBedOff,
};

/** All beds by state; a dash where they could not be loaded, which is not zero. */
export function WardFigures({ wards, failed }: { wards: readonly Ward[] | undefined; failed: boolean }) {
  // How many figures there are hangs on the wards.
  if (!wards && !failed) return <Skeleton h={69} mb={16} radius={12} />;
  return (
    <dl className="bw-figures">
      {bedFigures(wards ?? []).map(({ name, label, value }) => {
        const Icon = ICONS[name];
        return (
          <div key={name} data-name={name}>
            <dt>
              <Icon size={16} aria-hidden />
              {wards ? label : label.replace(/ · .*/, '')}
            </dt>
            <dd>{wards ? value.toLocaleString('en') : '—'}</dd>
          </div>
        );
      })}
    </dl>
  );
}
