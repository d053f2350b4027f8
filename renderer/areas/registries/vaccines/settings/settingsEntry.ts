/** From where the schedule was opened, for one visit; and which tab the way back leads to. */
let entry = '';
let returnTab = '';

export const setVaccinationsEntry = (from: string): void => {
  entry = from;
};

export function takeVaccinationsEntry(): string {
  const taken = entry;
  entry = '';
  return taken;
}

export const setVaccinationsReturnTab = (tab: string): void => {
  returnTab = tab;
};

/** The view that the page of births opens with after the schedule was looked at from there. */
export function takeVaccinationsReturnTab(): string | undefined {
  const taken = returnTab;
  returnTab = '';
  return taken || undefined;
}
