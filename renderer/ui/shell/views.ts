import type { Fields } from '#core/kit/answers';

/** Of views that are called by their name alone. */
export type NoOptions = Record<string, never>;

/**
 * What may be asked of the views of the dashboards, by their identifiers. An area says it of its own in its `views.ts`,
 * and a mistyped name or option then no longer compiles:
 *
 *     declare module '#ui/shell/views' {
 *       interface Views { wards: { wardId?: string }; wardMeals: NoOptions }
 *     }
 *
 * Dashboards share these names: "patients" is another screen for a doctor than for the front desk.
 */
export interface Views {
  dashboard: Fields;
  messages: Fields;
  emailSettings: NoOptions;
  settings: Fields;
}

export type ViewName = keyof Views;

export type OptionsOf<Name extends ViewName> = Views[Name];

/** Opens a view; the options are its own. Whoever has typed something that is not saved is asked first. */
export type Navigate = <Name extends ViewName>(view: Name, options?: OptionsOf<Name> | null) => void;
