import { Select } from '@mantine/core';
import { useState } from 'react';
import type { DesignationType, LevelledFacility } from '#core/access/policyRecords';
import { levelAuthorityService, toEndOfDayIso } from '#core/access/policyServices';
import { formatDay, today } from '#core/kit/dates';
import { useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { ChangePreview } from '#ui/dialogs/ChangePreview';
import { mayLeave } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { LevelChangeDiff } from '../shared/LevelChangeDiff';
import type { ConsoleBanners } from './levelRules';

interface FacilityDesignationsPanelProps extends ConsoleBanners {
  facility: LevelledFacility;
  types: LoadedState<DesignationType[]>;
  onChanged: () => Promise<void>;
}

/** What a facility is certified for, above what its level gives. */
export function FacilityDesignationsPanel(props: FacilityDesignationsPanelProps) {
  const { facility, types, onChanged, setError, setNotice } = props;
  const [open, setOpen] = useState<{ type: string; level: string }>();
  const [validTo, setValidTo] = useState('');
  const held = useBannerLoad(setError, {
    choice: [facility._id],
    when: facility.levelCode !== '',
    load: () => levelAuthorityService.listDesignations(facility._id),
  });
  if (!facility.levelCode) return <p>Assign a level first — designations only raise what a level allows.</p>;
  const close = () => {
    setOpen(undefined);
    setValidTo('');
  };
  return (
    <div className="la-stack">
      <p className="la-note">
        Designations certify a capability and can only raise module ceilings above the level; they never
        remove anything.
      </p>
      <Loaded from={held} failed="Its designations could not be loaded.">
        {designations => (
          <Loaded
            from={types}
            failed="The designations that can be given could not be loaded."
            empty="There are no designations to give."
          >
            {all =>
              all.map(({ designationType, label, levels }) => {
                const now = designations.find(each => each.designationType === designationType);
                const isOpen = open?.type === designationType;
                const level = isOpen ? open.level : (now?.level ?? '');
                return (
                  <div key={designationType} className="la-stack">
                    <Select
                      label={label}
                      description={now?.validTo && `Valid until ${formatDay(now.validTo)}`}
                      data={[
                        { value: '', label: 'None' },
                        ...levels.map(each => ({ value: each.level, label: each.label })),
                      ]}
                      value={level}
                      allowDeselect={false}
                      onChange={async chosen => {
                        if (open && !isOpen && !(await mayLeave())) return;
                        setValidTo('');
                        setOpen({ type: designationType, level: chosen ?? '' });
                      }}
                    />
                    {isOpen && (
                      <ChangePreview
                        key={designationType}
                        of={{ level: level === '' ? null : Number(level) }}
                        check={wanted =>
                          levelAuthorityService.previewDesignation(
                            facility._id,
                            designationType,
                            wanted.level,
                          )
                        }
                        apply={async (wanted, { reason }) => {
                          await levelAuthorityService.setDesignation(
                            facility._id,
                            designationType,
                            wanted.level,
                            reason,
                            validTo ? toEndOfDayIso(validTo) : undefined,
                          );
                          return `${facility.name}: designation updated.`;
                        }}
                        ask={{
                          reason: {
                            kind: 'text',
                            label: 'Reason',
                            min: 3,
                            missing: 'A reason is required.',
                            placeholder: 'Reason (recorded in the audit log)',
                          },
                        }}
                        submit="Apply"
                        onCancel={close}
                        banners={{ setError, setNotice }}
                        reload={held}
                        onDone={() => {
                          close();
                          void onChanged();
                        }}
                      >
                        {preview => (
                          <div className="la-stack">
                            <LevelChangeDiff preview={preview} />
                            <DateInput
                              label="Accreditation valid until (optional)"
                              min={today()}
                              max=""
                              value={validTo}
                              onChange={event => setValidTo(event.target.value)}
                            />
                            {now?.validTo && level !== '' && !validTo && (
                              <p role="note" className="la-wrong">
                                It ends on {formatDay(now.validTo)} now. Applied without a day, it has no end
                                any more.
                              </p>
                            )}
                          </div>
                        )}
                      </ChangePreview>
                    )}
                  </div>
                );
              })
            }
          </Loaded>
        )}
      </Loaded>
    </div>
  );
}
