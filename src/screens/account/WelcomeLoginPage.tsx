export default function WelcomeLoginPage() {
  return <main>Tarsel云会议</main>;
}
