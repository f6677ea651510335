export default function LoginPage() {
  return <main>Tarsel云会议</main>;
}
