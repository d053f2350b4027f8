/*
 * Switches between the deceased register and the autopsies, for users whose role covers both; for
 * others it renders nothing. The autopsy tab carries a warning count while autopsies wait for
 * action, and choosing the other tab navigates to its screen.
 */
import { counted } from '#core/display/counts';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { RoleHolder } from '#ui/shell/adminNavRules';
import { isPostmortemAdmin } from '#ui/shell/adminNavRules';
import { useBadgeCount } from '#ui/shell/badges';
import type { Navigate } from '#ui/shell/views';

type Section = 'deceased' | 'postmortem';

interface DeceasedManagementTabsProps {
  active: Section;
  user: RoleHolder;
  onNavigate: Navigate;
}

/** The register and the autopsies, for those who decide about both. */
export function DeceasedManagementTabs({ active, user, onNavigate }: DeceasedManagementTabsProps) {
  const isShown = isPostmortemAdmin(user);
  // Called before the early return, because hooks have to run in the same order on each render.
  // Passing isShown tells the hook whether the count is wanted.
  const waiting = useBadgeCount('postmortems', isShown);
  if (!isShown) return null;
  // Choosing the tab that is already active does not navigate. At a count of 0 the spread adds
  // nothing, so the tab has neither number nor hint.
  return (
    <div className="de-tabs">
      <ViewTabs<Section>
        label="Deceased Management sections"
        value={active}
        onChange={section => section !== active && onNavigate(section)}
        options={[
          { value: 'deceased', label: 'Deceased Register' },
          {
            value: 'postmortem',
            label: 'Postmortem / Autopsy',
            ...(waiting > 0 && {
              count: waiting,
              color: 'warning',
              hint: counted(waiting, 'autopsy needs your action', 'autopsies need your action'),
            }),
          },
        ]}
      />
    </div>
  );
}
