import { Alert } from '@mantine/core';
import type { ReactNode } from 'react';
import logo from '#ui/assets/images/logos/logo.png?no-inline';
import { AuthImageCarousel } from './AuthImageCarousel';
import { useSlowServer } from './useSlowServer';
import './auth.css';

interface AuthFrameProps {
  /** What stands beside the mark: "Velto Login". */
  brand?: string;
  title?: string;
  text?: ReactNode;
  /** The pictures beside the panel; `false` leaves the panel alone in the middle. */
  images?: readonly string[] | false;
  /** Room for two columns of fields. */
  wide?: boolean;
  children: ReactNode;
}

/** The layout of every screen before somebody is signed in: one panel, and pictures beside it. */
export function AuthFrame({ brand = 'Velto', title, text, images, wide, children }: AuthFrameProps) {
  return (
    <div className="auth-page" data-alone={images === false || undefined}>
      <main className="auth-side">
        <div className="auth-panel" data-wide={wide || undefined}>
          <div className="auth-brand">
            <img src={logo} alt="" width={26} height={26} />
            {brand}
          </div>
          {title && <h1 className="auth-title">{title}</h1>}
          {text && <p className="auth-text">{text}</p>}
          {children}
        </div>
      </main>
      {images !== false && <AuthImageCarousel images={images} />}
    </div>
  );
}

const ALERTS = {
  error: { color: 'critical', role: 'alert', mark: '!' },
  notice: { color: 'warning', role: 'alert', mark: '!' },
  success: { color: 'good', role: 'status', mark: '✓' },
};

interface AuthAlertProps {
  kind: keyof typeof ALERTS;
  children?: ReactNode;
}

/** What went wrong or well, or brought somebody here, above the fields; draws nothing without a text. */
export function AuthAlert({ kind, children }: AuthAlertProps) {
  if (!children) return null;
  const { mark, ...look } = ALERTS[kind];
  return (
    <Alert
      {...look}
      icon={<b aria-hidden="true">{mark}</b>}
      p="sm"
      styles={{ icon: { width: 'auto', marginInlineEnd: 10 } }}
    >
      {children}
    </Alert>
  );
}

/** Shown while nobody knows yet which screen comes. */
export function AuthWaiting({ children }: { children?: ReactNode }) {
  const slow = useSlowServer(!children);
  return (
    <main className="auth-waiting">
      <p role="status">{children || slow || 'Loading...'}</p>
    </main>
  );
}
