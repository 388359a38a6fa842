import type { ServiceInputField } from '#web/features/agents/serviceListing.ts';
import type { BindingSettings } from './integrationApi.ts';
import type { ExternalBinding } from './integrationRecords.ts';
import { platformOf } from './outsidePlatforms.ts';

/** What an agent is to call on its platform, as it is typed. */
export interface BindingForm extends Omit<BindingSettings, 'inputs'> {
  readonly inputs: readonly TypedField[];
  /** On which the service takes a change. */
  readonly agentRevision: number;
}

/** A field keeps its key while others come and go. */
export interface TypedField extends ServiceInputField {
  readonly key: number;
}

export const mostFields = 20;

const blankServiceInputField: ServiceInputField = { name: '', label: '', type: 'string', required: true, options: [] };

const blankBinding = {
  connectionId: '',
  resourceType: 'workflow',
  resourceId: '',
  externalVersion: '',
  versionPolicy: 'published',
  outputField: 'text',
  inputs: [blankServiceInputField],
};

/** The form as it stands before anything is typed. */
export function startBinding(binding: ExternalBinding | undefined): BindingForm {
  const { connectionId, resourceType, resourceId, externalVersion, versionPolicy, outputField, inputs } = binding?.isConfigured
    ? binding
    : blankBinding;
  return {
    connectionId,
    resourceType,
    resourceId,
    externalVersion,
    versionPolicy,
    outputField,
    inputs: inputs.map((field, key) => ({ ...field, key })),
    agentRevision: binding?.agentRevision ?? 0,
  };
}

export const addField = (fields: readonly TypedField[]): readonly TypedField[] => [
  ...fields,
  { ...blankServiceInputField, key: Math.max(...fields.map(({ key }) => key)) + 1 },
];

export const mayPin = (executionType: string, resourceType: string) => platformOf(executionType).pinnable.includes(resourceType);

/** A version can no longer be pinned once something else is called. */
export const withResourceType = (executionType: string, resourceType: string): Partial<BindingForm> => ({
  resourceType,
  ...(!mayPin(executionType, resourceType) && { versionPolicy: 'published', externalVersion: '' }),
});

/** What the browser cannot see of a form; empty when it can be sent. */
export function bindingFault({ inputs }: BindingForm): string {
  const names = new Set(inputs.map(({ name }) => name));
  return names.size < inputs.length ? '外部字段名不能重复' : '';
}

export const bindingBody = ({ inputs, agentRevision, ...settings }: BindingForm): BindingSettings => ({
  ...settings,
  inputs: inputs.map(({ key, ...field }) => field),
});
