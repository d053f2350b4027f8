/*
 * Shows one menu at a time, either a calendar week or a week of the repeating cycle, or else the
 * panel of the whole cycle. The chosen view decides the target, the target decides what is loaded,
 * and the loaded week decides whether the page is live or a draft, on which buttons, warnings and
 * dialogs depend. Dialogs share one state and get the loaded menu to reload once they have changed
 * it. Only supervisors are offered changes; others can read and print.
 */
import { Alert, Button } from '@mantine/core';
import { useState } from 'react';
import { addDaysIso, weekStartIso } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { MenuItem } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { DishEditor } from './DishEditor';
import { MenuCyclePanel } from './MenuCyclePanel';
import { MenuImportDialog } from './MenuImportDialog';
import { MenuWeekGrid } from './MenuWeekGrid';
import {
  importTarget,
  type MenuView,
  mealsWithoutDish,
  menuDetail,
  menuTitle,
  targetOf,
  viewOf,
} from './menuRules';
import { PublishMenuDialog } from './PublishMenuDialog';
import '../meals.css';

/**
 * One value for all dialogs, so two can never be open together. A dish carries a list of `days`,
 * because a new one may be put on several days, while an edited one starts with its own day alone.
 */
type Open =
  | { kind: 'dish'; initial: Partial<MenuItem> & { days: number[] } }
  | { kind: 'import' }
  | { kind: 'publish' }
  | { kind: 'print' };

/**
 * The values must match those worked out for `tab` below; a value that is not listed leaves no tab
 * chosen.
 */
const TABS = [
  { value: 'this', label: 'This week' },
  { value: 'next', label: 'Next week' },
  { value: 'cycle', label: 'Repeating cycle' },
];

/** What the kitchen cooks: a week, and the weeks that repeat. */
export function CateringMenuPage() {
  const { tz, settings, isSupervisor } = useKitchen();
  // The day comes from the kitchen's time zone, not from that of the computer, so this week means
  // the same to all who look.
  const clock = useFacilityClock(tz);
  const thisWeek = weekStartIso(clock.day);
  const nextWeek = addDaysIso(thisWeek, 7);
  // Keeps the start date itself, not the words this or next. If the page stays open into a new
  // week, the menu on screen stays and only its tab changes.
  const [view, setView] = useState<MenuView>({ kind: 'week', weekStart: thisWeek });
  const [open, setOpen] = useState<Open>();
  const prompt = usePrompt();
  const target = targetOf(view);
  // Nothing is loaded without a target, and a change of view loads again. This is also what makes
  // the `!` in the load function hold.
  const menu = useLoaded({
    choice: [view],
    when: target !== undefined,
    load: signal => cateringService.getMenu(target!, signal),
    changes: ['catering'],
  });
  const { data } = menu;
  // Set for a calendar week only. The cycle and its single weeks have none, which is how copying,
  // printing, publishing and filling are kept away from them.
  const weekStart = view.kind === 'week' ? view.weekStart : undefined;
  const { week } = data ?? {};
  // Only a published calendar week is live. A week of the cycle never is, as the wards do not see
  // it directly.
  const isLive = weekStart !== undefined && week?.status === 'published';
  // Waits for the data, so a week that is loading or has failed is not called a draft. A loaded
  // week without a record of its own does count as one.
  const isDraft = weekStart !== undefined && data !== undefined && !isLive;
  // `||` also passes over an empty currency, which `??` would keep.
  const currency = data?.currency || settings.currency;

  // Copying and filling share one action, so either blocks the other while it runs. The first
  // argument of the running call tells which button shows the spinner.
  const quick = useAction(
    async (kind: 'copy' | 'fill') => {
      // `weekStart!` holds because both buttons are drawn only for a calendar week.
      await (kind === 'copy'
        ? cateringService.copyLastWeek(weekStart!)
        : cateringService.fillFromCycle(weekStart!));
      // The returned sentence is passed on by `done` as the message of success.
      return kind === 'copy' ? 'Copied last week.' : 'Filled from the cycle.';
    },
    { reload: menu, done: said => said, onFailed: error => Toast.error(apiErrorMessage(error)) },
  );
  // Copying replaces what is there, so it asks first unless the week is empty. For a live week the
  // question warns of the wards, for a draft of the lost dishes.
  const askCopy = async () => {
    const isSure =
      !data?.items.length ||
      (await prompt.confirm({
        title: 'Put last week’s dishes in place of these?',
        message: isLive
          ? 'The wards see this week: it changes on all of them at once, and nurses are told.'
          : 'The dishes that are planned for this week are lost.',
        confirmLabel: 'Copy last week',
        danger: true,
      }));
    if (isSure) await quick.run('copy');
  };

  // A week further off, such as three weeks ahead, gives '' and marks no tab. Without a start date
  // the tab is the cycle, also while a single week of it is open.
  const tab = weekStart === thisWeek ? 'this' : weekStart === nextWeek ? 'next' : weekStart ? '' : 'cycle';
  // Built once because it is placed in either of two spots: the cycle panel or the card around the
  // week.
  const tabs = (
    <ViewTabs
      label="Menu"
      value={tab}
      onChange={chosen =>
        setView(
          chosen === 'cycle'
            ? { kind: 'cycle' }
            : { kind: 'week', weekStart: chosen === 'next' ? nextWeek : thisWeek },
        )
      }
      options={TABS}
    />
  );
  // Heads the print preview, which opens for calendar weeks only, so a week of the cycle never
  // bears this title.
  const title = isDraft ? 'Draft menu' : 'Weekly menu';
  // Add dish is the filled button until Publish appears beside it; both hang on the same test of a
  // draft with a record. A draft without one can be neither printed nor published.
  return (
    <>
      <PageHeader
        title={menuTitle(view)}
        detail={
          menu.loading
            ? undefined
            : menuDetail(view, week, !data && Boolean(menu.error), settings.cycleWeeks, tz)
        }
        // Whoever looks through the weeks presses it again and again: it stands where no other button moves it.
        back={
          weekStart && (
            <Button
              variant="default"
              onClick={() => setView({ kind: 'week', weekStart: addDaysIso(weekStart, -7) })}
            >
              Previous week
            </Button>
          )
        }
      >
        {/* Which there are depends on the week's menu: they come with it. */}
        {!menu.loading && (
          <>
            {isSupervisor && weekStart && (
              <Button
                variant="default"
                disabled={!data || quick.busy}
                loading={quick.running?.[0] === 'copy'}
                onClick={askCopy}
              >
                Copy last week
              </Button>
            )}
            {isSupervisor && target && (
              <Button variant="default" onClick={() => setOpen({ kind: 'import' })}>
                Import menu
              </Button>
            )}
            {weekStart && week && (
              <Button variant="default" onClick={() => setOpen({ kind: 'print' })}>
                {isDraft ? 'Print draft' : 'Print menu'}
              </Button>
            )}
            {isSupervisor && target && (
              <Button
                variant={isDraft && week ? 'default' : 'filled'}
                disabled={!data}
                onClick={() =>
                  setOpen({ kind: 'dish', initial: { days: [], meal: 'lunch', diet: 'normal' } })
                }
              >
                Add dish
              </Button>
            )}
            {isSupervisor && isDraft && week && (
              <Button onClick={() => setOpen({ kind: 'publish' })}>Publish to wards</Button>
            )}
          </>
        )}
      </PageHeader>
      {view.kind === 'cycle' ? (
        <MenuCyclePanel tabs={tabs} onOpen={cycleWeek => setView({ kind: 'cycleWeek', cycleWeek })} />
      ) : (
        <>
          <PageCard title="Weekly menu" tools={tabs} flush>
            <Loaded from={menu} failed="The menu could not be loaded.">
              {shown => (
                <>
                  <Alert color={isDraft ? 'warning' : 'info'} radius={0}>
                    {isDraft ? (
                      <>
                        <b>Not on the wards yet.</b>{' '}
                        {shown.gaps.length > 0 && mealsWithoutDish(shown.gaps.length)}{' '}
                        <Tag color="warning">Draft</Tag>
                      </>
                    ) : (
                      <>
                        {weekStart ? (
                          <>
                            <b>Changes go live on the wards straight away</b> and nurses are told.
                          </>
                        ) : (
                          <b>The wards see changes with the next week that is filled from here.</b>
                        )}{' '}
                        Special dishes cover every special diet unless a diet has its own dish. Costs are only
                        shown to catering and admin.
                      </>
                    )}
                  </Alert>
                  <MenuWeekGrid
                    items={shown.items}
                    weekStart={weekStart}
                    today={clock.day}
                    currency={currency}
                    dayCosts={shown.dayCosts}
                    gaps={shown.gaps}
                    editable={isSupervisor}
                    onEdit={item => setOpen({ kind: 'dish', initial: { ...item, days: [item.dayIndex] } })}
                    onAdd={(day, meal) =>
                      setOpen({ kind: 'dish', initial: { days: [day], meal, diet: 'normal' } })
                    }
                  />
                  {isSupervisor && weekStart && shown.items.length === 0 && (
                    <div className="ml-hint">
                      Nothing here yet. Copy last week, fill it from the repeating cycle, import a file, or
                      add dishes one by one.
                      <Button
                        variant="default"
                        size="xs"
                        loading={quick.running?.[0] === 'fill'}
                        disabled={quick.busy}
                        onClick={() => quick.run('fill')}
                      >
                        Fill from the cycle
                      </Button>
                    </div>
                  )}
                </>
              )}
            </Loaded>
          </PageCard>
        </>
      )}
      {open?.kind === 'dish' && target && (
        <DishEditor
          initial={open.initial}
          target={target}
          live={isLive}
          reload={menu}
          onClose={() => setOpen(undefined)}
        />
      )}
      {open?.kind === 'import' && (
        <MenuImportDialog
          defaultTarget={importTarget(view, week, clock.day)}
          onClose={() => setOpen(undefined)}
          onDone={imported => {
            // Closes the dialog and moves to the menu that was imported, which may differ from the
            // one on screen. If it is the same one, the reload is what brings in the new dishes.
            setOpen(undefined);
            setView(viewOf(imported));
            void menu.reload();
          }}
        />
      )}
      {open?.kind === 'publish' && weekStart && (
        <PublishMenuDialog weekStart={weekStart} reload={menu} onClose={() => setOpen(undefined)} />
      )}
      {open?.kind === 'print' && weekStart && (
        <PdfPreviewModal
          title={title}
          fileName={`Menu ${weekStart}.pdf`}
          load={() => cateringService.reportPdf('menu', { weekStart })}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
