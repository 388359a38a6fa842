export { CapabilityPublishWorkspace as default } from '#web/features/capability-publish/CapabilityPublishWorkspace.tsx';
