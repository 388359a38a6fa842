export { BillingPage as default } from '#web/features/billing/BillingPage.tsx';
