/*
 * Builds toasts from plain DOM elements and stacks them in one container at the end of the body.
 * `show` does the work: it assembles icon, message and button, appends the toast and starts its
 * timers. The four shortcuts fill in a type and that type's duration, then call it. Loading the
 * module in a browser also puts `Toast` on `window`.
 */
import './toast.css';

/** Any other word is accepted as a kind and looks like information. */
export type ToastKind = 'success' | 'error' | 'warning' | 'info';

/**
 * These durations count for the shortcuts; a direct `show` without one takes 3000, whatever its
 * type.
 */
export const TOAST_KINDS: Record<ToastKind, { duration: number; drawing: string }> = {
  success: { duration: 3000, drawing: 'M6.5 10.5l2.5 2.5l4.5 -5' },
  error: { duration: 4000, drawing: 'M10 6v5M10 14v.01' },
  warning: { duration: 3500, drawing: 'M10 6v5M10 14v.01' },
  info: { duration: 3000, drawing: 'M10 9v5M10 6v.01' },
};

export interface ToastRequest {
  message?: string;
  type?: ToastKind | (string & {});
  /** In milliseconds; 0 or less keeps the toast until it is clicked. */
  duration?: number;
}

/**
 * Used for both the fade and the removal after it, so that the two end together.
 */
const EXIT_MS = 300;

function draw(...paths: string[]): SVGSVGElement {
  const make = (name: string, attributes: Record<string, string>) => {
    // SVG needs its namespace; elements from plain `createElement` would draw nothing.
    const element = document.createElementNS('http://www.w3.org/2000/svg', name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
    return element;
  };
  const picture = make('svg', {
    width: '20',
    height: '20',
    viewBox: '0 0 20 20',
    fill: 'none',
    stroke: 'currentColor',
    'stroke-width': '1.6',
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    'aria-hidden': 'true',
  }) as SVGSVGElement;
  picture.append(...paths.map(d => make('path', { d })));
  return picture;
}

function part(className: string, ...content: (Node | string)[]): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  // `append` turns strings into text nodes, so markup in a message appears as written.
  element.append(...content);
  return element;
}

function dismissButton(): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'toast-close';
  button.setAttribute('aria-label', 'Dismiss');
  button.append(draw('M6 6l8 8M14 6l-8 8'));
  return button;
}

/**
 * `Toast` is looked up when a shortcut is called, which is why it can be named before it is
 * declared. A duration of 0 is kept, as only null or undefined falls back.
 */
const shortcut = (type: ToastKind) => (message: string, duration?: number) =>
  Toast.show({ message, type, duration: duration ?? TOAST_KINDS[type].duration });

/**
 * Short messages at the edge of the window. Plain elements, so that any script of a page can raise one,
 * also before or without its components.
 */
export const Toast = {
  show({ message = '', type = 'info', duration = 3000 }: ToastRequest = {}): HTMLElement {
    const toast = part(
      'toast',
      part('toast-icon', Toast.getIcon(type)),
      part('toast-message', message),
      dismissButton(),
    );
    // `classList.add` throws on an empty name or one with a space, hence the trimming and
    // splitting.
    if (type.trim()) toast.classList.add(...type.trim().split(/\s+/));
    toast.setAttribute('role', type === 'error' || type === 'warning' ? 'alert' : 'status');
    // A click on the dismiss button bubbles up to here, so the button has no listener of its own.
    toast.addEventListener('click', () => toast.remove());
    Toast.getContainer().append(toast);
    // An error toast starts to fade at 4000 ms and goes at 4300. Removing one that was already
    // clicked away does nothing, so the timers are left to run.
    if (duration > 0) {
      setTimeout(() => {
        toast.style.animation = `slideOut ${EXIT_MS / 1000}s ease forwards`;
        setTimeout(() => toast.remove(), EXIT_MS);
      }, duration);
    }
    return toast;
  },

  success: shortcut('success'),
  error: shortcut('error'),
  warning: shortcut('warning'),
  info: shortcut('info'),

  /** The page's one container, made on first use. */
  getContainer(): Element {
    const present = document.querySelector('.toast-container');
    if (present) return present;
    const container = part('toast-container');
    document.body.append(container);
    return container;
  },

  getIcon(kind: string): SVGSVGElement {
    // The own-property check keeps a kind such as `constructor` from finding something inherited.
    const { drawing } = Object.hasOwn(TOAST_KINDS, kind) ? TOAST_KINDS[kind as ToastKind] : TOAST_KINDS.info;
    return draw('M10 2a8 8 0 1 0 0 16a8 8 0 1 0 0 -16', drawing);
  },
};

declare global {
  interface Window {
    Toast: typeof Toast;
  }
}

if (typeof window !== 'undefined') window.Toast = Toast;
