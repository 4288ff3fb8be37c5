// What the safety car does in a session that has one.
#pragma once

class SafetyCar {
  public:
    void Deploy(bool waitForLeader);  // lets it drive
    void SetDeployed(bool on);        // and tells everybody
    void SetDeployedQuiet(bool on);
    void CountLap();
};
inline SafetyCar safetyCar;
