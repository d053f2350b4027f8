import { Radio, type RadioGroupProps } from '@mantine/core';
import { INVOICE_PAYMENT_METHODS, PAYMENT_METHODS } from '../vocabulary';
import './payment-methods.css';

interface PaymentMethodsProps extends Omit<RadioGroupProps, 'children'> {
  /** An insurer pays a part: what it sends is no money of the patient's. */
  isInsured?: boolean;
}

/** All ways to pay side by side, so that one press chooses. */
export const PaymentMethods = ({ isInsured, ...props }: PaymentMethodsProps) => (
  <Radio.Group aria-label="Payment method" {...props}>
    <div className="pay-methods">
      {(isInsured ? INVOICE_PAYMENT_METHODS : PAYMENT_METHODS).options.map(({ value, label }) => (
        <Radio.Card key={value} value={value} className="pay-method">
          {label}
        </Radio.Card>
      ))}
    </div>
  </Radio.Group>
);
