import {
  type CSSVariablesResolver,
  createTheme,
  defaultCssVariablesResolver,
  type MantineColorsTuple,
} from '@mantine/core';
import { useListOnceFocused } from './useListOnceFocused';

const scale = (shades: string) =>
  shades.split(' ').map(shade => `#${shade}`) as unknown as MantineColorsTuple;

const red = scale('fef2f2 fee2e2 fecaca fca5a5 f87171 ef4444 dc2626 b91c1c 991b1b 7f1d1d');
const orange = scale('fff7ed ffedd5 fed7aa fdba74 fb923c f97316 ea580c c2410c 9a3412 7c2d12');
const yellow = scale('fffbeb fef3c7 fde68a fcd34d fbbf24 f59e0b d97706 b45309 92400e 78350f');
const green = scale('ecfdf5 d1fae5 a7f3d0 6ee7b7 34d399 10b981 059669 047857 065f46 064e3b');
const blue = scale('eff6ff dbeafe bfdbfe 93c5fd 60a5fa 3b82f6 2563eb 1d4ed8 1e40af 1e3a8a');
const gray = scale('f8fafc f1f5f9 e9eef5 e2e8f0 cbd5e1 94a3b8 64748b 475569 334155 0f172a');

/** Besides Mantine's own names, the meanings: `color="critical"` says more than `color="red"`. */
const colors = {
  red,
  orange,
  yellow,
  green,
  blue,
  gray,
  lime: scale('f7fee7 ecfccb d9f99d bef264 a3e635 84cc16 65a30d 4d7c0f 3f6212 365314'),
  teal: scale('f0fdfa ccfbf1 99f6e4 5eead4 2dd4bf 14b8a6 0d9488 0f766e 115e59 134e4a'),
  cyan: scale('f0f9ff e0f2fe bae6fd 7dd3fc 38bdf8 0ea5e9 0284c7 0369a1 075985 0c4a6e'),
  indigo: scale('eef2ff e0e7ff c7d2fe a5b4fc 818cf8 6366f1 4f46e5 4338ca 3730a3 312e81'),
  violet: scale('f5f3ff ede9fe ddd6fe c4b5fd a78bfa 8b5cf6 7c3aed 6d28d9 5b21b6 4c1d95'),
  grape: scale('fdf4ff fae8ff f5d0fe f0abfc e879f9 d946ef c026d3 a21caf 86198f 701a75'),
  pink: scale('fdf2f8 fce7f3 fbcfe8 f9a8d4 f472b6 ec4899 db2777 be185d 9d174d 831843'),
  critical: red,
  urgent: orange,
  warning: yellow,
  good: green,
  info: blue,
  neutral: gray,
};

// Room for the topmost number of a scale, which else moves below its line.
const margin = { top: 10 };

const useSelectDefaults = () => ({
  ...useListOnceFocused(),
  // A dialog that opens with its first list down hides its own buttons.
  openOnFocus: false,
  // Pressing what is chosen already confirms it. Fields that may stay empty are `clearable`.
  allowDeselect: false,
  // What is typed takes the place of the former choice.
  onFocus: (event: { currentTarget: HTMLInputElement }) => {
    if (!event.currentTarget.readOnly) event.currentTarget.select();
  },
});

export const theme = createTheme({
  colors,
  primaryColor: 'blue',
  primaryShade: 6,
  black: '#0f172a',
  fontFamily: "'Inter Variable', Inter, system-ui, 'Segoe UI', sans-serif",
  fontSizes: { xs: '12px', sm: '13px', md: '14px', lg: '15px', xl: '17px' },
  lineHeights: { xs: '1.35', sm: '1.4', md: '1.45', lg: '1.5', xl: '1.5' },
  spacing: { xs: '8px', sm: '12px', md: '16px', lg: '20px', xl: '32px' },
  radius: { xs: '4px', sm: '6px', md: '8px', lg: '12px', xl: '16px' },
  defaultRadius: 'md',
  shadows: { md: '0 8px 24px rgb(15 23 42 / 12%)', xl: '0 20px 48px rgb(15 23 42 / 22%)' },
  headings: {
    fontWeight: '600',
    sizes: {
      h1: { fontSize: '22px', lineHeight: '28px' },
      h2: { fontSize: '17px', lineHeight: '24px' },
      h3: { fontSize: '15px', lineHeight: '22px' },
      h4: { fontSize: '14px', lineHeight: '20px' },
    },
  },
  cursorType: 'pointer',
  respectReducedMotion: true,
  components: {
    Alert: {
      vars: (
        _theme: unknown,
        { color = 'blue', variant = 'light' }: { color?: string; variant?: string },
      ) => ({
        root:
          variant === 'light' && color in colors ? { '--alert-bg': `var(--mantine-color-${color}-0)` } : {},
      }),
    },
    Badge: {
      defaultProps: { variant: 'light', radius: 'sm' },
      // A badge says its word as it stands, and whole.
      styles: {
        root: {
          textTransform: 'none',
          fontWeight: 600,
          letterSpacing: 0,
          flexShrink: 0,
          minWidth: 'max-content',
        },
      },
    },
    Button: { defaultProps: { size: 'sm' }, styles: { label: { fontWeight: 600 } } },
    ActionIcon: { defaultProps: { variant: 'subtle', color: 'gray' } },
    Checkbox: { defaultProps: { radius: 'xs' } },
    // A Sunday is no danger: red stays for what is.
    DatePicker: { defaultProps: { weekendDays: [] } },
    FileButton: {
      defaultProps: {
        // Else a file that failed could not be chosen a second time.
        inputProps: {
          onClick: (event: { currentTarget: HTMLInputElement }) => {
            event.currentTarget.value = '';
          },
        },
      },
    },
    Input: { defaultProps: { size: 'sm' } },
    InputWrapper: { styles: { label: { fontWeight: 600, marginBottom: 6 }, error: { marginTop: 4 } } },
    Modal: {
      // Not in the middle: what comes late in it would push its upper half away from under somebody's pointer.
      defaultProps: { yOffset: '8dvh', radius: 'lg', padding: 'md', shadow: 'xl' },
      styles: { title: { fontSize: 17, fontWeight: 600, lineHeight: 1.3 } },
    },
    Drawer: {
      defaultProps: { padding: 'md', shadow: 'xl' },
      styles: { title: { fontSize: 17, fontWeight: 600, lineHeight: 1.3 } },
    },
    Menu: {
      // The placeholder is a focusable element without a role, which a menu must not hold.
      defaultProps: { shadow: 'md', withInitialFocusPlaceholder: false },
    },
    Popover: { defaultProps: { shadow: 'md' } },
    Tooltip: { defaultProps: { openDelay: 400, multiline: true, maw: 360 } },
    Select: { defaultProps: useSelectDefaults },
    MultiSelect: { defaultProps: useListOnceFocused },
    Autocomplete: { defaultProps: useListOnceFocused },
    TagsInput: { defaultProps: useListOnceFocused },
    AreaChart: { defaultProps: { areaChartProps: { margin } } },
    BarChart: { defaultProps: { barChartProps: { margin } } },
    CompositeChart: { defaultProps: { composedChartProps: { margin } } },
    LineChart: { defaultProps: { lineChartProps: { margin } } },
    SegmentedControl: { defaultProps: { size: 'sm' } },
    Table: { defaultProps: { fz: 'sm' } },
  },
});

/** White text and tinted text must stay readable, which the middle of the lighter scales is not. */
export const cssVariables: CSSVariablesResolver = mantine => {
  const variables = defaultCssVariablesResolver(mantine);
  for (const name of Object.keys(colors)) {
    const dark = ['blue', 'info', 'red', 'critical', 'gray', 'neutral', 'violet', 'indigo'].includes(name);
    variables.light[`--mantine-color-${name}-light-color`] = `var(--mantine-color-${name}-${dark ? 7 : 8})`;
    if (!dark) {
      variables.light[`--mantine-color-${name}-filled`] = `var(--mantine-color-${name}-7)`;
      variables.light[`--mantine-color-${name}-filled-hover`] = `var(--mantine-color-${name}-8)`;
      variables.light[`--mantine-color-${name}-outline`] = `var(--mantine-color-${name}-7)`;
    }
  }
  Object.assign(variables.light, {
    '--mantine-color-placeholder': 'var(--mantine-color-gray-6)',
    '--mantine-color-error': 'var(--mantine-color-red-7)',
    '--velto-page': '#f1f5f9',
    '--velto-line': '#e2e8f0',
    '--velto-header': '#f8fafc',
    '--velto-selected': '#eff6ff',
    '--velto-selected-text': '#1d4ed8',
  });
  return variables;
};
