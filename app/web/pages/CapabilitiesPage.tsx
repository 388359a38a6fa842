import { useState } from 'react';
import { useNavigate } from 'react-router';
import AppointmentLists from '#web/features/capability-appointment/list/AppointmentLists.tsx';
import { CapabilityResumeGate } from '#web/features/capability-publish/CapabilityResumeGate.tsx';
import { OwnCapabilities } from '#web/features/capability-publish/cards/OwnCapabilities.tsx';
import { CapabilityTabBar } from '#web/features/market/capabilities/CapabilityTabBar.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabKey, sectionTabLabels, useViewParam } from '#web/shared/navigation/sections.ts';

/** The user's own side of the capabilities: what they offer, and what is booked. The market has a page of its own. */
export default function CapabilitiesPage() {
  const translate = useTranslate();
  const navigate = useNavigate();
  const [tab] = useViewParam('capabilities');
  const [isPublishing, setPublishing] = useState(false);
  const publish = () => setPublishing(true);
  const openTab = (label: string) => {
    const view = sectionTabKey('capabilities', label);
    if (label !== tab) navigate(view === 'market' ? '/capabilities' : `/capabilities?view=${view}`);
  };
  return (
    <section className="tv-stack" aria-label={translate(tab)}>
      <CapabilityTabBar tab={tab} onTabChange={openTab} onPublish={publish} />
      {tab === sectionTabLabels.capabilities.mine ? <OwnCapabilities onPublish={publish} /> : <AppointmentLists />}
      {isPublishing && <CapabilityResumeGate onClose={() => setPublishing(false)} />}
    </section>
  );
}
