import { IconCircleCheckFilled } from '@tabler/icons-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import type { VitalContext } from '#core/clinical/vitalLimits';
import { ScrollStrip } from '#ui/page/ScrollStrip';
import type { LastVitals } from './useLastVitals';
import { type EntryType, enteredText, isCritical, VITAL_KINDS, type VitalsDraft } from './vitalsEntryRules';

interface VitalTabsProps {
  draft: VitalsDraft;
  /** By what the values of this person are judged. */
  context: VitalContext;
  last: LastVitals;
  saved: readonly EntryType[];
  active: EntryType;
  /** `isPicked`: chosen with a press, and not passed by with the arrows. */
  onChoose: (type: EntryType, isPicked: boolean) => void;
}

/** The seven vitals, each with what was entered; the strip scrolls by its arrows and by dragging. */
export function VitalTabs({ draft, context, last, saved, active, onChoose }: VitalTabsProps) {
  const strip = useRef<HTMLDivElement>(null);
  useEffect(() => {
    strip.current?.querySelector(`[data-vital="${active}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  const step = (event: KeyboardEvent) => {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!by) return;
    const place = VITAL_KINDS.findIndex(kind => kind.type === active);
    const next = VITAL_KINDS.at((place + by) % VITAL_KINDS.length)!;
    onChoose(next.type, false);
    strip.current?.querySelector<HTMLElement>(`[data-vital="${next.type}"]`)?.focus();
  };

  return (
    <div className="ve-tabs">
      <ScrollStrip
        what="vitals"
        strip={strip}
        className="ve-strip"
        role="tablist"
        aria-label="Vital signs"
        onKeyDown={step}
      >
        {VITAL_KINDS.map(({ type, tab }) => {
          const entered = enteredText(draft, type);
          const isSaved = !entered && saved.includes(type);
          return (
            <button
              key={type}
              type="button"
              role="tab"
              id={`ve-tab-${type}`}
              aria-controls="ve-panel"
              aria-selected={type === active}
              tabIndex={type === active ? 0 : -1}
              data-vital={type}
              onClick={() => onChoose(type, true)}
            >
              {tab}
              <small
                data-entered={Boolean(entered) || undefined}
                data-critical={isCritical(draft, type, context) || undefined}
              >
                {isSaved ? (
                  <>
                    <IconCircleCheckFilled size={12} /> Saved
                  </>
                ) : (
                  entered || '--'
                )}
              </small>
              <small className="ve-last">{last?.[type] && `last ${last[type]}`}</small>
            </button>
          );
        })}
      </ScrollStrip>
    </div>
  );
}
