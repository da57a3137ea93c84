import { HttpApi } from "effect/http-api"
import { CustomerSupportGroup } from "#web/api/account/customer-support-group.ts"
import { DesktopAuthStartGroup } from "#web/api/account/desktop-auth-start-group.ts"
import { E2eGroup } from "#web/api/account/e2e-group.ts"
import { E2eSeedGroup } from "#web/api/account/e2e-seed-group.ts"
import { SessionEventsGroup } from "#web/api/account/session-events-group.ts"
import { UserAuthGroup } from "#web/api/account/user-auth-group.ts"
import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import { UserStateResetGroup } from "#web/api/account/user-state-reset-group.ts"
import { MeetingAgendasGroup } from "#web/api/agendas/meeting-agendas-group.ts"
import { AgentGroup } from "#web/api/agent/agent-group.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { OnCallActionsGroup } from "#web/api/assistance/on-call-actions-group.ts"
import { PostCallProcessingGroup } from "#web/api/assistance/post-call-processing-group.ts"
import { TranscriptRelayGroup } from "#web/api/assistance/transcript-relay-group.ts"
import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { CalendarGroup } from "#web/api/calendar/calendar-group.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { LiveMeetingsGroup } from "#web/api/calls/live-meetings-group.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ConnectorSuggestionsGroup } from "#web/api/connectors/connector-suggestions-group.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { DataSourcesPublicGroup } from "#web/api/connectors/data-sources-public-group.ts"
import { ContentRegistryGroup } from "#web/api/content/content-registry-group.ts"
import { FulltextSearchGroup } from "#web/api/content/fulltext-search-group.ts"
import { SemanticSearchGroup } from "#web/api/content/semantic-search-group.ts"
import { TextResolutionGroup } from "#web/api/content/text-resolution-group.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import { ConsentGroup } from "#web/api/desktop/consent-group.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import { PracticeCallGroup } from "#web/api/desktop/practice-call-group.ts"
import { DictationGroup } from "#web/api/dictation/dictation-group.ts"
import { DictationStreamGroup } from "#web/api/dictation/dictation-stream-group.ts"
import { FeedbackGroup } from "#web/api/feedback/feedback-group.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import { ArtifactLibraryInvitationGroup } from "#web/api/library/artifact-library-invitation-group.ts"
import { ArtifactLibraryPublicGroup } from "#web/api/library/artifact-library-public-group.ts"
import { MarketingAttributionGroup } from "#web/api/marketing/marketing-attribution-group.ts"
import { MemoryGroup } from "#web/api/memory/memory-group.ts"
import { HealthGroup } from "#web/api/monitoring/health-group.ts"
import { MetricsGroup } from "#web/api/monitoring/metrics-group.ts"
import { HumanLedOnboardingGroup } from "#web/api/onboarding/human-led-onboarding-group.ts"
import { OnboardingGroup } from "#web/api/onboarding/onboarding-group.ts"
import { OnboardingPrioritiesGroup } from "#web/api/onboarding/onboarding-priorities-group.ts"
import { PersonalityGroup } from "#web/api/personality/personality-group.ts"
import { WebResearchGroup } from "#web/api/research/web-research-group.ts"
import { SkillsGroup } from "#web/api/skills/skills-group.ts"
import { InvitationsAcceptGroup } from "#web/api/team/invitations-accept-group.ts"
import { InvitationsByTokenGroup } from "#web/api/team/invitations-by-token-group.ts"
import { InvitationsGroup } from "#web/api/team/invitations-group.ts"
import { InvitationsInviteeGroup } from "#web/api/team/invitations-invitee-group.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import { TeamDiscoveryGroup } from "#web/api/team/team-discovery-group.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { DocumentUploadGroup } from "#web/api/uploads/document-upload-group.ts"
import { UsageGroup } from "#web/api/usage/usage-group.ts"
import { VoiceGroup } from "#web/api/voice/voice-group.ts"
import { VoiceInternalGroup } from "#web/api/server/voice/voice-internal-group.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"

/** All endpoint groups of the backend. Only a server needs them together: a page loads just the groups it uses. */
export class OrvoApi extends HttpApi.make("orvo").add(
  CustomerSupportGroup,
  DesktopAuthStartGroup,
  E2eGroup,
  E2eSeedGroup,
  SessionEventsGroup,
  UserAuthGroup,
  UserSettingsGroup,
  UserStateResetGroup,
  MeetingAgendasGroup,
  AgentGroup,
  ArtifactsGroup,
  OnCallActionsGroup,
  PostCallProcessingGroup,
  TranscriptRelayGroup,
  WhisperGroup,
  AutomationsGroup,
  CalendarGroup,
  GoogleOAuthGroup,
  MicrosoftOAuthGroup,
  CallBotsGroup,
  LiveMeetingsGroup,
  ChatGroup,
  ConnectorSuggestionsGroup,
  DataSourcesGroup,
  DataSourcesPublicGroup,
  ContentRegistryGroup,
  FulltextSearchGroup,
  SemanticSearchGroup,
  TextResolutionGroup,
  ContextGroup,
  ConsentGroup,
  DesktopShellGroup,
  PracticeCallGroup,
  DictationGroup,
  DictationStreamGroup,
  FeedbackGroup,
  ArtifactLibraryGroup,
  ArtifactLibraryInvitationGroup,
  ArtifactLibraryPublicGroup,
  MarketingAttributionGroup,
  MemoryGroup,
  HealthGroup,
  MetricsGroup,
  HumanLedOnboardingGroup,
  OnboardingGroup,
  OnboardingPrioritiesGroup,
  PersonalityGroup,
  WebResearchGroup,
  SkillsGroup,
  InvitationsAcceptGroup,
  InvitationsByTokenGroup,
  InvitationsGroup,
  InvitationsInviteeGroup,
  MembershipGroup,
  TeamDiscoveryGroup,
  TermsAcceptanceGroup,
  ThreadNavGroup,
  ThreadsGroup,
  DocumentUploadGroup,
  UsageGroup,
  VoiceGroup,
  VoiceInternalGroup,
  WorkspacesGroup,
) {}
